// Draws one picture after another for a pool, and may be ended at any moment.
import { Worker } from 'node:worker_threads';
import type { Picture } from './picture.ts';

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
  /** Decoders keep the memory that they once needed: a fresh process is better then. */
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
  process.send!({ ...outcome, isWorn: process.memoryUsage.rss() > limit / 3 } satisfies Reply);
});
// What a decoder throws outside its promise belongs to the picture of the moment.
process.on('uncaughtException', ({ message }) => process.send!({ failure: message, isWorn: true } satisfies Reply));

// Whatever ends this process ends the programs that it has started, where the system knows groups.
const group = process.platform === 'win32' ? process.pid : -process.pid;
process.on('disconnect', () => process.kill(group, 'SIGKILL'));

// Decoders keep this thread busy, so that another one watches over its memory, and over the pool's end.
const watch = `setInterval(() => {
  if (process.memoryUsage.rss() > ${limit} || process.ppid !== ${process.ppid}) process.kill(${group}, 'SIGKILL');
}, 50)`;
new Worker(watch, { eval: true }).unref();
void import('./photo.ts'); // most files are photographs
