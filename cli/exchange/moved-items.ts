import { basename } from 'node:path';
import type { Moved } from '../../common/moved-rules.ts';
import { folderOf } from '../paths.ts';
import { hadBelow } from '../server/have.ts';
import { isDeleted, isLive, revisionsByPath } from '../server/revisions.ts';
import type { SyncStep } from '../server/sync-plan.ts';
import type { Work } from './agreement/work.ts';

/**
 * What others have moved, by the steps of a sync: a new file that began with the last content of one that goes. A folder from
 * which all files went to a new one counts as one item.
 */
export function movedItems(work: Work, steps: readonly SyncStep[]): Moved[] {
  const [gone, come] = [steps.filter(({ to }) => !to), steps.filter(({ had }) => !had)];
  if (!gone.length || !come.length) return [];
  const pathOf = ({ had, to }: SyncStep): string => (had ?? to)!.path;
  const revisions = revisionsByPath(work.server, [...gone, ...come].map(pathOf));
  const all = hadBelow(work, work.scope);
  const before = foldersOf(all.keys());
  for (const { local } of gone) all.delete(local);
  const after = foldersOf([...all.keys(), ...come.map(({ local }) => local)]);
  // In a folder of equal files, each one finds its own place: both sides are in order.
  const left = Map.groupBy(gone.toReversed(), (step) => revisions.get(pathOf(step))!.findLast(isLive)?.hash);
  const moved = new Map<string, Moved>();
  for (const step of come) {
    const own = revisions.get(pathOf(step))!;
    const first = own[own.findLastIndex(isDeleted) + 1] ?? step.to!;
    let [from, to] = [first.size ? left.get(first.hash)?.pop()?.local : undefined, step.local];
    if (from === undefined) continue;
    while (basename(from) === basename(to) && !after.has(folderOf(from)) && !before.has(folderOf(to)))
      [from, to] = [folderOf(from), folderOf(to)];
    moved.set(`${from}\n${to}`, [work.inStore(from), work.inStore(to)]);
  }
  return [...moved.values()];
}

/** All folders around some files. */
function foldersOf(paths: Iterable<string>): ReadonlySet<string> {
  const found = new Set(['']);
  for (const path of paths) for (let at = folderOf(path); !found.has(at); at = folderOf(at)) found.add(at);
  return found;
}
