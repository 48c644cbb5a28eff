import { statfsSync } from 'node:fs';
import type { Change } from './server-contents.ts';

/** Whether files could fill the disk of a folder. The version store may need a copy of its own. */
export function mayFill(folder: string, changes: readonly Change[]): boolean {
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize < 2 * changes.reduce((sum, [, content]) => sum + (content?.size ?? 0), 0);
}

/**
 * The order in which files are written one by one where the disk may get full, so that no moved one ends up at neither place:
 * the next submit would delete it for everybody. Those at `moved` come first, since their other places are deleted by then, and
 * leave the room for them. Each file is followed by the one whose content it replaces: that one has the room now. `contentAt`
 * tells what lies on disk.
 */
export function orderForRoom(
  changes: readonly Change[],
  moved: ReadonlySet<string>,
  contentAt: (local: string) => string,
): Change[] {
  const byHash = new Map(changes.map((change) => [change[1]?.hash, change]));
  const replaced = new Map(changes.map((change) => [change, byHash.get(contentAt(change[0]))]));
  const ordered = new Set<Change>();
  const first = [...changes.filter(([local]) => moved.has(local)), ...changes.filter((change) => replaced.get(change))];
  for (const change of [...first, ...changes])
    for (let next: Change | undefined = change; next && !ordered.has(next); next = replaced.get(next))
      ordered.add(next);
  return [...ordered];
}
