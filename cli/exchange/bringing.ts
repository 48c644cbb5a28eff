import { existsSync, lstatSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { contentPath } from '../server/contents.ts';
import { isExecutable, isLink } from '../server/file-type.ts';
import type { Revision } from '../server/revisions.ts';
import { digestOf, hashFile } from '../store/digest.ts';
import { objectPath } from '../store/objects.ts';
import { shareContent } from '../store/place-job.ts';
import type { Item } from '../store/tree.ts';
import { carryOut, checkLost, type Plan } from '../store/working-copy.ts';
import type { Work } from './work.ts';

type Content = Pick<Revision, 'hash' | 'size' | 'type' | 'time'>;

/** A content of the server as versions hold it. */
export function itemOf({ hash, size, type, time }: Content): Item {
  const item: Item = { type: isLink(type) ? 'L' : 'F', hash, size, mtime: time };
  return isExecutable(type) ? { ...item, executable: true } : item;
}

/** A file to write, by its place in the client workspace, or to delete when there is no content. */
export type Change = readonly [local: string, content: Content | undefined];

/**
 * Writes contents of the server into the workspace. The store has them afterwards too, so that versions can refer to
 * them.
 */
export async function bringFiles(
  { store, server, inStore }: Work,
  changes: readonly Change[],
  how: Pick<Plan, 'access' | 'since' | 'goesOn' | 'onFile'>,
): Promise<void> {
  const writes: Plan['writes'] = [];
  const deletes: string[] = [];
  for (const [local, content] of changes) {
    if (content) writes.push([inStore(local), itemOf(content)]);
    else deletes.push(inStore(local));
  }
  checkLost(await carryOut(store, { writes, deletes, supply: join(server.address.folder, 'objects'), ...how }));
}

/** Gives the store contents of the server that its versions refer to, though no file had to be written. */
export function keepContents({ store, server }: Work, hashes: readonly string[]): void {
  for (const hash of new Set(hashes)) {
    const path = objectPath(store.folder, hash);
    if (!existsSync(path)) shareContent(contentPath(server, hash), path);
  }
}

/** The name of the content that a file or link has now. */
export function contentAt(path: string): string {
  return lstatSync(path).isSymbolicLink() ? digestOf(readlinkSync(path, 'buffer')) : hashFile(path);
}
