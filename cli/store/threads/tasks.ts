import { pieceSize } from '../disk/digest.ts';
import { blockSize, type OnTask } from './crew.ts';

/** Files in one task. Neighbours stay together, since threads that write to the same folder block each other. */
const taskSize = (count: number): number => Math.min(64, Math.ceil(count / 128));
/** From either of these on, several threads are faster than one. */
export const manyFiles = 200;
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

/**
 * What files of these sizes add to a progress bar: their bytes in blocks, and one more for each, since a file takes some
 * time of its own.
 */
export const weigh = (sizes: readonly number[]): number => sizes.reduce((sum, size) => sum + size / blockSize + 1, 0);

/** What lies before a place in a list, for places that only grow. Large files count while they are read. */
export function weightBefore(sizes: readonly number[]): (place: number) => number {
  let [next, weight] = [0, 0];
  return (place) => {
    for (; next < place; next++) weight += weigh([sizes[next]! > pieceSize ? 0 : sizes[next]!]);
    return weight;
  };
}

/** Turns progress in tasks of `inTasks` into progress in files, by their bytes. */
export function onTaskOf(
  paths: readonly string[],
  sizes: readonly number[],
  onFile: OnFile | undefined,
): OnTask | undefined {
  if (!onFile || !paths.length) return undefined;
  const [all, before] = [weigh(sizes), weightBefore(sizes)];
  const size = taskSize(paths.length);
  const lastTask = Math.ceil(paths.length / size) - 1;
  return (begun, blocks) => {
    const first = Math.min(begun - 1, lastTask) * size;
    onFile(paths[first]!, Math.min(1, (before(first) + blocks) / all));
  };
}

/** Progress in a part of the work, as progress in all of it. */
export const within = (onFile: OnFile | undefined, from: number, to: number): OnFile | undefined =>
  onFile && ((path, done) => onFile(path, from + (to - from) * done));
