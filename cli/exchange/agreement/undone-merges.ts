import { readFileSync } from 'node:fs';
import { inTransaction } from '../../database.ts';
import { contentPath } from '../../server/contents.ts';
import { fileFinder } from '../../server/disk.ts';
import { findHad } from '../../server/have.ts';
import { isMerged, noteHow, resolvesOf, type Resolve } from '../../server/resolves.ts';
import { mergeFiles } from './text-merge.ts';
import { contentIfReadable } from './server-contents.ts';
import type { Work } from './work.ts';

// Whoever has merged another stream can discard that, or go to a version without it. If a submit from there counted as
// merged, these changes would never be offered again, and the next copy would take them from the other stream. Who only puts an
// old content back has decided, so only what a restore undoes is noted, or whoever keeps the side of others in a conflict. As the
// version with the merge can come back, too, the files stay open until the next submit.

/**
 * Notes of the merged files that were restored `since` then which lack the merge, and which have it again. Where nobody can tell,
 * one counts as lacking it: to offer a change twice costs less than to lose it.
 */
export function noteUndone(work: Work, since: number): void {
  const { server, view } = work;
  const fileAt = fileFinder(work);
  const restored = resolvesOf(work).flatMap((each): Resolve[] => {
    const local = view.toLocal(each.path);
    const isNewer = each.source === each.path;
    if (each.shelf || (isNewer ? !['mine', 'theirs'].includes(each.how) : each.how === 'mine')) return [];
    if (local === undefined || !work.isInStore(local) || (fileAt(local)?.ctimeMs ?? Infinity) <= since) return [];
    const mine = contentIfReadable(work, local);
    // Whoever has kept their own file over newer revisions can give it up for these, and bring it back.
    if (isNewer) return [{ ...each, how: mine === each.theirs ? 'theirs' : 'mine' }];
    const hasIt = isMerged(each, mine) || (mine !== findHad(work, local)?.hash && isTakenIn(work, each, local));
    return [{ ...each, how: hasIt ? 'merged' : 'undone' }];
  });
  inTransaction(server.db, () => restored.forEach((each) => noteHow(server, each)));
}

/** Whether a file that was edited as well has all that was merged: another merge would leave it as it is. */
function isTakenIn({ server, paths }: Work, { base, theirs }: Resolve, local: string): boolean {
  if (!base || !theirs) return false;
  const path = paths.absolute(local);
  const text = mergeFiles(path, contentPath(server, base), contentPath(server, theirs));
  return text !== undefined && text === readFileSync(path, 'utf8');
}
