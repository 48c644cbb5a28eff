import { Crew, tasksOf } from '../threads/crew.ts';
import { copyHelpers, inTasks } from '../working/keep.ts';
import { giveContents } from '../disk/new-files.ts';
import type { SupplySetting } from './supply-job.ts';

export interface Needed {
  hash: string;
  size: number;
}

/** Adds missing contents of files to a store. */
export async function supplyStore(setting: SupplySetting, files: readonly Needed[]): Promise<void> {
  const isGiven = await giveContents(
    setting,
    files.map(({ hash }) => hash),
  );
  const sizes = new Map(files.flatMap(({ hash, size }, i) => (isGiven(i) ? [] : [[hash, size]])));
  if (!sizes.size) return;
  const crew = await Crew.start('supply', setting, copyHelpers([...sizes.values()]));
  // Sorted by hash, so that threads work in different folders.
  await crew.share('take', tasksOf(inTasks([...sizes.keys()].sort())));
  crew.release();
}
