import { lstatSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { isExecutable, isLink } from '../server/file-type.ts';
import type { Revision } from '../server/revisions.ts';
import { digestOf, hashFile } from '../store/digest.ts';
import { supplyStore, type Needed } from '../store/supply.ts';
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

/** Writes contents of the server into the workspace. The store has them afterwards too. */
export async function bringFiles(work: Work, changes: readonly Change[], how: How): Promise<void> {
  const contents = changes.flatMap(([local, content]) => (content ? [{ ...content, path: work.inStore(local) }] : []));
  const finish = await supply(work, contents);
  await finish();
  await writeFiles(work, changes, how);
}

/** Begins to give the store contents of the server, so that versions and files can be made of them. */
export const supply = ({ store, server }: Work, contents: readonly Needed[]): ReturnType<typeof supplyStore> =>
  supplyStore({ folder: store.folder, supply: join(server.address.folder, 'objects') }, contents);

type How = Pick<Plan, 'access' | 'since' | 'goesOn' | 'onFile'>;

/** Writes files whose contents the store has. */
export async function writeFiles({ store, inStore }: Work, changes: readonly Change[], how: How): Promise<void> {
  const writes: Plan['writes'] = [];
  const deletes: string[] = [];
  for (const [local, content] of changes) {
    if (content) writes.push([inStore(local), itemOf(content)]);
    else deletes.push(inStore(local));
  }
  checkLost(await carryOut(store, { writes, deletes, ...how }));
}

/** The name of the content that a file or link has now. */
export function contentAt(path: string): string {
  return lstatSync(path).isSymbolicLink() ? digestOf(readlinkSync(path, 'buffer')) : hashFile(path);
}
