import { inTransaction } from '../../database.ts';
import { fileFinder } from '../../server/disk.ts';
import { isMerged, noteHow, resolvesOf, type Resolve } from '../../server/resolves.ts';
import { contentIfReadable } from './server-contents.ts';
import type { Work } from './work.ts';

// Whoever has merged another stream can discard that, or go to a version without it. If a submit from there counted as
// merged, these changes would never be offered again, and the next copy would take them from the other stream. Who only puts an
// old content back has decided, so only what a restore undoes is noted, or whoever keeps the side of others in a conflict. As the
// version with the merge can come back, too, the files stay open until the next submit.

/**
 * Notes of the merged files that were restored `since` then which lack the merge, and which have it again. One that was edited
 * after its merge counts as lacking it: to offer a change twice costs less than to lose it.
 */
export function noteUndone(work: Work, since: number): void {
  const { server, view } = work;
  const fileAt = fileFinder(work);
  const restored = resolvesOf(work).flatMap((each): Resolve[] => {
    const local = view.toLocal(each.path);
    if (each.source === each.path || each.shelf || each.how === 'mine') return [];
    if (local === undefined || !work.isInStore(local) || (fileAt(local)?.ctimeMs ?? Infinity) <= since) return [];
    return [{ ...each, how: isMerged(each, contentIfReadable(work, local)) ? 'merged' : 'undone' }];
  });
  inTransaction(server.db, () => restored.forEach((each) => noteHow(server, each)));
}
