// A worker process of `DrawingPool`, which may be killed at any time.
import { Worker } from 'node:worker_threads';
import type { Picture } from './picture.ts';
import { traces } from './traces.ts';

export type Order =
  | { path: string; ownPath: string; edge: number }
  | { extension: string; edge: number }
  | { picture: Picture };

export interface Reply {
  picture?: Picture | undefined;
  /** A browser has to draw the file. */
  isPlayable?: boolean;
  blurHash?: string;
  failure?: string;
  /** The process has grown, since decoders don't return memory, or a font has left traces: replace it. */
  isWorn: boolean;
}

const limit = Number(process.argv[2]) * 1024 * 1024;

async function draw(order: Order): Promise<Omit<Reply, 'isWorn'>> {
  if ('picture' in order) return { blurHash: await (await import('./blur-hash.ts')).blurHash(order.picture) };
  if ('path' in order) {
    const drawn = await (await import('./draw-file.ts')).drawFile(order);
    return drawn === 'playable' ? { isPlayable: true } : { picture: drawn };
  }
  return { picture: await (await import('./type-icon.ts')).drawTypeIcon(order.extension, order.edge) };
}

process.on('message', async (order: Order) => {
  const outcome = await draw(order).then(
    (reply) => reply,
    (error: unknown) => ({ failure: error instanceof Error ? error.message : String(error) }),
  );
  process.send!({ ...outcome, isWorn: traces.areLeft || process.memoryUsage.rss() > limit / 3 } satisfies Reply);
});
// Decoders may throw outside their promise: that is a failure of the present picture.
process.on('uncaughtException', ({ message }) => process.send!({ failure: message, isWorn: true } satisfies Reply));

// Kills the whole process group, and with it programs such as ffmpeg. Windows has no groups.
const group = process.platform === 'win32' ? process.pid : -process.pid;
process.on('disconnect', () => process.kill(group, 'SIGKILL'));

// Decoders block this thread, so another one enforces the memory limit, and ends everything when the pool has died.
const watch = `setInterval(() => {
  if (process.memoryUsage.rss() > ${limit} || process.ppid !== ${process.ppid}) process.kill(${group}, 'SIGKILL');
}, 50)`;
new Worker(watch, { eval: true }).unref();
void import('./photo.ts'); // most files are photographs
