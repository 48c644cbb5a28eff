import { Crew, tasksOf } from './crew.ts';
import { copyHelpers, inTasks } from './keep.ts';
import { giveContents } from './new-files.ts';
import type { SupplySetting } from './supply-job.ts';

/** A content that somebody needs. */
export interface Needed {
  hash: string;
  size: number;
}

/** Gives a store the contents of files, as far as it lacks them. */
export async function supplyStore(setting: SupplySetting, files: readonly Needed[]): Promise<void> {
  const isGiven = await giveContents(
    setting,
    files.map(({ hash }) => hash),
  );
  const sizes = new Map(files.flatMap(({ hash, size }, i) => (isGiven(i) ? [] : [[hash, size]])));
  if (!sizes.size) return;
  const crew = await Crew.start('supply', setting, copyHelpers([...sizes.values()]));
  // In the order in which a store has them, no two threads make the same folders.
  await crew.share('take', tasksOf(inTasks([...sizes.keys()].sort())));
  crew.release();
}
