import { fileFinder } from '../server/disk.ts';
import { isFree, markMoment } from '../store/working/working-copy.ts';
import { bringFiles, contentOnDisk, type Change, type Content } from './agreement/server-contents.ts';
import type { Work } from './agreement/work.ts';

/** A file that has left its new place, since it was to go back `to` the old one. */
export interface Move {
  from: string;
  to: string;
  /** What it had there. */
  content(): Content;
}

/**
 * Moved files whose old place could not be taken, as by a folder that had to stay, come back to the new one. Else they would be
 * nowhere, and the next submit would delete them for everybody. What was `written` into their way, here with its hash, leaves
 * again.
 */
export async function undoMoves(
  work: Work,
  written: ReadonlyMap<string, string>,
  moves: readonly Move[],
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
      if (onDisk(move.from) && contentOnDisk(work, move.from) !== written.get(move.from)) continue;
      coming.push(move);
      for (const other of written.keys()) if (isInWay(other, move.from)) failed.add(other);
    }
  }
  const emptied = new Set(leaving.map((local) => work.inStore(local)));
  const free = coming.filter(({ from }) => isFree(root, work.inStore(from), emptied));
  const changes = new Map([
    ...leaving.map((local): Change => [local, undefined]),
    ...free.map(({ from, content }): Change => [from, content()]),
  ]);
  await bringFiles(work, [...changes], { access: 'write', since, goesOn: true });
}

const isInWay = (one: string, other: string): boolean =>
  one === other || one.startsWith(`${other}/`) || other.startsWith(`${one}/`);
