import { Crew, tasksOf } from './crew.ts';
import { copyHelpers, inTasks, onTaskOf, type OnFile } from './keep.ts';
import type { SupplySetting } from './supply-job.ts';

/** A content that a file needs. */
export interface Needed {
  path: string;
  hash: string;
  size: number;
}

/**
 * Begins to give a store the contents of files, as far as it lacks them. Other threads work on that at once; who needs
 * the contents calls what this promises, and helps.
 */
export async function supplyStore(
  setting: SupplySetting,
  files: readonly Needed[],
): Promise<(onFile?: OnFile) => Promise<void>> {
  // In the order in which a store has them, no two threads make the same folders.
  const needed = [...new Map(files.map((file) => [file.hash, file])).values()].sort((a, b) =>
    a.hash < b.hash ? -1 : 1,
  );
  const crew = await Crew.start('supply', setting, copyHelpers(needed.map(({ size }) => size)));
  const finish = crew.begin('take', tasksOf(inTasks(needed.map(({ hash }) => hash))));
  return async (onFile) => {
    const paths = needed.map(({ path }) => path);
    await finish(onTaskOf(paths, onFile));
    crew.release();
  };
}
