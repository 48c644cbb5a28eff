import { childSpecsOf, findStreamSpec, isNoStream, type XQStreamService } from '../../server-data/index.ts';
import { integrationCandidates, neighbourEdge, type NeighbourEdge } from './stream-flow-rules.ts';

type KnownStreams = Pick<XQStreamService, 'getListing' | 'getStreamStatus'>;

/** What lies around a stream, as far as the window knows it. */
export class StreamNeighbourhood {
  private readonly streams: KnownStreams;
  private readonly workdir: string;
  private readonly current: string;

  constructor(streams: KnownStreams, workdir: string, current: string) {
    this.streams = streams;
    this.workdir = workdir;
    this.current = current;
  }

  has(other: string): boolean {
    return this.parentOf(this.current) === other || this.parentOf(other) === this.current;
  }

  /** What lies between the stream and another one; nothing when they aren't neighbours, or nothing is known of them. */
  edgeTo(other: string): NeighbourEdge | undefined {
    if (this.parentOf(this.current) === other) return neighbourEdge(other, true, this.statusOf(this.current));
    if (this.parentOf(other) === this.current) return neighbourEdge(other, false, this.statusOf(other));
    return undefined;
  }

  /** The parent first. */
  edges(): NeighbourEdge[] {
    const children = childSpecsOf(this.specs(), this.current).map((spec) => spec.getStream());
    const status = this.statusOf(this.current);
    return integrationCandidates(this.parentOf(this.current), children, status, (child) => this.statusOf(child));
  }

  private specs() {
    return this.streams.getListing(this.workdir)?.specs ?? [];
  }

  private parentOf(stream: string): string | undefined {
    const parent = findStreamSpec(this.specs(), stream)?.getParent() ?? '';
    return isNoStream(parent) ? undefined : parent;
  }

  private statusOf(stream: string) {
    return this.streams.getStreamStatus(this.workdir, stream);
  }
}
