import { fileFinder } from '../server/disk.ts';
import { isFree, markMoment } from '../store/working/working-copy.ts';
import { bringFiles, contentOnDisk, type Change, type Content } from './agreement/server-contents.ts';
import type { Work } from './agreement/work.ts';

/** A file that was deleted at one place, since its content or another one was to come `to` the other place. */
export interface Move {
  from: string;
  to: string;
  content: Content;
}

/**
 * After a run that has failed: files come back to where they were if their new place could not be taken, as it is a folder that
 * had to stay. Else they would be nowhere, and the next submit would delete them for everybody. What the run has `written` into
 * their way, by the hash that it got, leaves again.
 */
export async function undoMoves(
  work: Work,
  written: ReadonlyMap<string, string>,
  moves: readonly Move[],
  access: 'read' | 'write',
): Promise<void> {
  const { root, folder } = work.store;
  const since = await markMoment(folder);
  const onDisk = fileFinder(work);
  const movesTo = Map.groupBy(moves, ({ to }) => to);
  const [leaving, coming]: [string[], Move[]] = [[], []];
  // Grows on the way.
  const failed = new Set([...written.keys()].filter((local) => !onDisk(local)));
  for (const place of failed) {
    // Somebody may have saved another file there since.
    if (contentOnDisk(work, place) === written.get(place)) leaving.push(place);
    for (const move of movesTo.get(place) ?? []) {
      if (onDisk(move.from)) continue;
      coming.push(move);
      for (const other of written.keys()) if (isOneInOther(other, move.from)) failed.add(other);
    }
  }
  const emptied = new Set(leaving.map((local) => work.inStore(local)));
  const free = coming.filter(({ from }) => isFree(root, work.inStore(from), emptied));
  const changes = [
    ...leaving.map((local): Change => [local, undefined]),
    ...free.map(({ from, content }): Change => [from, content]),
  ];
  await bringFiles(work, changes, { access, since, goesOn: true });
}

const isOneInOther = (one: string, other: string): boolean =>
  one.startsWith(`${other}/`) || other.startsWith(`${one}/`);
