import { execFile } from 'node:child_process';
import { createRequire } from 'node:module';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** What ships with the program reads fewer formats than what people have installed. */
function shippedFfmpeg(): string {
  return (createRequire(import.meta.url)('@ffmpeg-installer/ffmpeg') as { path: string }).path;
}

/** Lets ffmpeg draw one picture of a file, with `filter` last. It reads that file alone, whatever its contents name. */
export async function runFfmpeg(path: string, filter: string[], before: string[] = []): Promise<Uint8Array> {
  const quiet = ['-hide_banner', '-loglevel', 'error', '-nostdin', '-protocol_whitelist', 'file', '-threads', '2'];
  const output = ['-frames:v', '1', '-f', 'image2pipe', '-c:v', 'png', 'pipe:1'];
  const args = [...quiet, ...before, '-i', `file:${path}`, ...filter, ...output];
  const options = { encoding: 'buffer', maxBuffer: 64 * 1024 * 1024, windowsHide: true } as const;
  const { stdout } = await run('ffmpeg', args, options).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error;
    return run(shippedFfmpeg(), args, options);
  });
  if (!stdout.length) throw new Error('ffmpeg found no picture.');
  return stdout;
}

/** Shrinks while ffmpeg still holds the frame. */
export const within = (edge: number): string[] => [
  '-vf',
  `scale=w='min(${edge},iw)':h='min(${edge},ih)':force_original_aspect_ratio=decrease`,
];
