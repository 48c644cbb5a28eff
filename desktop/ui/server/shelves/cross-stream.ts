import { cmdDescribeInfo, cmdListStreams } from '../../backend/index.ts';

/** Where the files of a shelf come from, and what the workspace shows instead. */
export interface CrossStreamDetection {
  detectedStream: string;
  currentStream: string;
  availableStreams: string[];
}

/** Finds the stream that a file on the server belongs to; nothing when it is the workspace's own, or nobody knows. */
export async function detectCrossStream(workdir: string, depotPath: string): Promise<CrossStreamDetection | undefined> {
  const [info, specs] = await Promise.all([cmdDescribeInfo({ workdir }), cmdListStreams({ workdir })]);
  const currentStream = info.getInfo()?.getClientstream() ?? '';
  return crossStreamOf(
    depotPath,
    currentStream,
    specs.map((spec) => spec.getStream()),
  );
}

export function crossStreamOf(
  depotPath: string,
  currentStream: string,
  streams: readonly string[],
): CrossStreamDetection | undefined {
  const [detectedStream] = streams
    .filter((stream) => depotPath.startsWith(`${stream}/`))
    .sort((a, b) => b.length - a.length);
  if (!currentStream || !detectedStream || detectedStream === currentStream) return undefined;
  const depot = /^\/\/[^/]+\//.exec(depotPath)?.[0] ?? '//';
  const ofDepot = streams.filter((stream) => stream.startsWith(depot));
  return { detectedStream, currentStream, availableStreams: ofDepot.length ? ofDepot : [...streams] };
}
