import { statfsSync } from 'node:fs';
import { fileFinder } from '../../server/disk.ts';
import type { Change } from './server-contents.ts';
import type { Work } from './work.ts';

/** How many files are written at once. */
const threads = 5;

/**
 * The order in which files are written one by one where they could fill the disk; nothing where there is room for all. In any
 * other, a moved file could end up at neither place, and the next submit would delete it for everybody. `moved` are the places
 * of files that come from another one, and `contentAt` tells what lies on disk.
 */
export function orderForRoom(
  work: Work,
  changes: readonly Change[],
  moved: ReadonlySet<string>,
  contentAt: (local: string) => string,
): Change[] | undefined {
  const { blocks, bavail, bsize } = statfsSync(work.store.root);
  const free = bavail * bsize;
  const sizes = changes.map(([, content]) => content?.size ?? 0);
  // Some disks don't tell.
  if (!blocks || free > sum(sizes)) return undefined;
  const onDisk = fileFinder(work);
  const present = new Map(changes.map((change) => [change, onDisk(change[0])?.size ?? 0]));
  const growth = changes.map((change, i) => Math.max(0, sizes[i]! - present.get(change)!));
  const atOnce = sizes.toSorted((one, other) => other - one).slice(0, threads);
  if (free > sum(growth) + sum(atOnce)) return undefined;

  // All that is to be deleted has gone by then.
  const room = free + sum(changes.map((change) => (change[1] ? 0 : present.get(change)!)));
  const byHash = new Map(changes.map((change) => [change[1]?.hash, change]));
  /** Who gets the content that a change takes away: that one follows at once, in the room that has just been left. */
  const heirs = new Map(changes.map((change) => [change, byHash.get(contentAt(change[0]))]));
  const rank = (change: Change): number => {
    const [local, content] = change;
    const hasHeir = ![undefined, change].includes(heirs.get(change));
    if (!content) return 1;
    // Takes no room from the others.
    if (!hasHeir && content.size <= Math.min(room, present.get(change)!)) return 0;
    return moved.has(local) ? 2 : hasHeir ? 3 : 4;
  };
  const ordered = new Set<Change>();
  for (const change of changes.toSorted((one, other) => rank(one) - rank(other)))
    for (let each: Change | undefined = change; each && !ordered.has(each); each = heirs.get(each)) ordered.add(each);
  return [...ordered];
}

const sum = (numbers: readonly number[]): number => numbers.reduce((all, each) => all + each, 0);
