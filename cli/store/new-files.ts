import { mkdirSync } from 'node:fs';
import { widenPool } from '../durable.ts';
import { pieceSize } from './digest.ts';
import type { Known } from './folder-scan.ts';
import type { OnFile } from './keep.ts';
import { loadNative } from './native.ts';
import { knownOf, modeFor, type PlaceSetting } from './place-job.ts';
import type { SupplySetting } from './supply-job.ts';
import type { Item } from './tree.ts';

export type Write = [path: string, item: Item];

/**
 * Works through contents, each with the path of the file that it becomes, or with none when only the store gets it. The
 * facts are the size and the mode of each file, and afterwards the times of its content and of all about it.
 */
type BringContents = (texts: Buffer, facts: Float64Array) => Promise<void>;

const bringContents = (): BringContents | undefined => loadNative<BringContents>('new-files');

const textsOf = (texts: readonly string[]): Buffer => Buffer.from(`${texts.join('\0')}\0`);

/** So many milliseconds pass between two words about the progress. */
const pause = 100;

/** Files that other threads write. */
export interface Writing {
  readonly written: Promise<void>;
  /** What the next scan may rely on, for each of them. */
  finish(onFile?: OnFile): Promise<(Known | undefined)[]>;
}

/**
 * Begins to write files into a folder that nobody else knows yet, beside whatever this thread does. What the result lacks
 * has to be written in another way: links, large files, all that met with a difficulty, and everything where nothing
 * can do this.
 */
export function beginWriting({ root, folder, supply = '', access }: PlaceSetting, files: readonly Write[]): Writing {
  const write = bringContents();
  if (!write) return { written: Promise.resolve(), finish: async () => [] };
  const facts = new Float64Array(2 * files.length + 2);
  const texts = [supply, folder, root];
  files.forEach(([path, item], i) => {
    const isPlain = item.type === 'F' && item.size <= pieceSize;
    texts.push(isPlain ? item.hash : '', path);
    facts[2 * i] = item.size;
    facts[2 * i + 1] = modeFor(item, undefined, access);
  });
  mkdirSync(root, { recursive: true });
  widenPool();
  const written = write(textsOf(texts), facts);
  return {
    written,
    async finish(onFile) {
      const timer = setInterval(() => {
        const begun = facts[2 * files.length]!;
        if (begun < files.length) onFile?.(files[begun]![0], begun / files.length);
      }, pause);
      await written;
      clearInterval(timer);
      return files.map(([, item], i) => {
        const [mtimeMs, ctimeMs] = [facts[2 * i]!, facts[2 * i + 1]!];
        return mtimeMs ? knownOf({ size: item.size, mtimeMs, ctimeMs }, item) : undefined;
      });
    },
  };
}

/** Gives a store contents, beside whatever this thread does. Answers which of them need no other way. */
export async function giveContents(
  { folder, supply }: SupplySetting,
  hashes: readonly string[],
): Promise<(i: number) => boolean> {
  const give = hashes.length ? bringContents() : undefined;
  if (!give) return () => false;
  const facts = new Float64Array(2 * hashes.length + 2);
  widenPool();
  await give(textsOf([supply, folder, '', hashes.join('\0\0'), '']), facts);
  return (i) => facts[2 * i]! > 0;
}
