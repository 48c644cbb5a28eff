import { Failure } from '../../failure.ts';
import { Crew, tasksOf } from '../threads/crew.ts';
import { diskPath } from '../disk/disk-names.ts';
import { statsAt } from '../disk/files.ts';
import type { Known } from '../scan/folder-scan.ts';
import { settle } from '../contents/objects.ts';
import { learn } from '../scan/scan-cache.ts';
import type { Store } from '../state/state.ts';
import type { Kept } from './keep-job.ts';
import type { Item } from '../contents/tree.ts';

/** Files in one task. Neighbours stay together, since threads that write to the same folder block each other. */
const taskSize = (count: number): number => Math.min(64, Math.ceil(count / 128));
/** From either of these on, several threads are faster than one. */
const manyFiles = 200;
const manyBytes = 64 * 1024 * 1024;

/** How many workers to ask for when copying files of these sizes. More than 4 only wait for the disk. */
export function copyHelpers(sizes: readonly number[]): number {
  const bytes = sizes.reduce((sum, size) => sum + size, 0);
  return sizes.length > manyFiles || bytes > manyBytes ? Math.min(4, sizes.length - 1) : 0;
}

/** Splits a list into tasks for a crew. */
export function inTasks(list: readonly unknown[]): string[] {
  const size = taskSize(list.length);
  return Array.from({ length: Math.ceil(list.length / size) }, (_, i) =>
    JSON.stringify(list.slice(i * size, (i + 1) * size)),
  );
}

/** Reports progress: a file that is worked on, and the share that is done, from 0 to 1. */
export type OnFile = (path: string, done: number) => void;

/** Turns progress in tasks of `inTasks` into progress in files. */
export const onTaskOf =
  (paths: readonly string[], onFile: OnFile | undefined) =>
  (task: number): void => {
    const first = task * taskSize(paths.length);
    onFile?.(paths[first]!, first / paths.length);
  };

/** Copies files into the store. The result lacks those that were deleted meanwhile. */
export async function keepFiles(
  { root, folder }: Store,
  paths: readonly string[],
  onFile?: OnFile,
): Promise<Map<string, Item>> {
  const kept = new Map<string, Item>();
  if (!paths.length) return kept;
  const some = paths.slice(0, manyFiles + 1);
  const sizes = some.map((path) => statsAt(diskPath(root, path))?.size ?? 0);
  const crew = await Crew.start('keep', { root, folder }, copyHelpers(sizes));
  let results: Kept[];
  try {
    results = (await crew.share<Kept[]>('keep', tasksOf(inTasks(paths)), onTaskOf(paths, onFile))).flat();
    const busy = results.indexOf('busy');
    if (busy >= 0)
      throw new Failure(
        'refused',
        `"${paths[busy]}" keeps changing, so it can't be saved. Try again once the program writing to it is done, or ignore the file.`,
      );
    await settle(folder, paths.length, (step) => crew.all(step));
  } catch (error) {
    // The disk may be full: remove the temporary copies.
    await crew.all('discard');
    throw error;
  }
  const facts: [string, Known][] = [];
  results.forEach((result, i) => {
    if (!result || result === 'busy') return;
    kept.set(paths[i]!, result.item);
    if (result.known) facts.push([paths[i]!, result.known]);
  });
  learn(folder, facts);
  return kept;
}
