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

/** Turns progress in tasks of `inTasks` into progress in files. */
export const onTaskOf =
  (paths: readonly string[], onFile: OnFile | undefined) =>
  (task: number): void => {
    const first = task * taskSize(paths.length);
    onFile?.(paths[first]!, first / paths.length);
  };
