import { lstatSync, readlinkSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { isExecutable, isLink } from '../server/file-type.ts';
import type { Revision } from '../server/revisions.ts';
import { openSite, type Site } from '../server/site.ts';
import { leadsOut, realPath } from '../paths.ts';
import type { Given } from '../settings.ts';
import { digestOf, hashFile } from '../store/digest.ts';
import { openStore, type Store } from '../store/state.ts';
import type { Item } from '../store/tree.ts';
import { carryOut, checkLost, type Plan } from '../store/working-copy.ts';

/**
 * A workspace with both of its sides: the version store, and the client workspace on the server. Their roots are the
 * same folder as a rule, but either may lie in the other. Where both are locked, the store goes first.
 */
export interface Work extends Site {
  store: Store;
  /** The part of the client workspace that the store looks after. */
  scope: string;
  /** The path that the store has for a file of the client workspace within that part. */
  inStore(local: string): string;
  fromStore(path: string): string;
}

export function openWork(input: Given): Work {
  const site = openSite(input);
  const store = openStore(input.workdir);
  const slashes = (path: string): string => path.split(sep).join('/');
  const way = slashes(relative(realPath(site.client.root), realPath(store.root)));
  if (!way) return { ...site, store, scope: '', inStore: (local) => local, fromStore: (path) => path };
  if (!leadsOut(way)) {
    const start = way.length + 1;
    return {
      ...site,
      store,
      scope: way,
      inStore: (local) => local.slice(start),
      fromStore: (path) => `${way}/${path}`,
    };
  }
  const up = slashes(relative(realPath(store.root), realPath(site.client.root)));
  return {
    ...site,
    store,
    scope: '',
    inStore: (local) => `${up}/${local}`,
    fromStore: (path) => path.slice(up.length + 1),
  };
}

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
  how: Pick<Plan, 'access' | 'since' | 'goesOn'>,
): Promise<void> {
  const writes: Plan['writes'] = [];
  const deletes: string[] = [];
  for (const [local, content] of changes) {
    if (content) writes.push([inStore(local), itemOf(content)]);
    else deletes.push(inStore(local));
  }
  checkLost(await carryOut(store, { writes, deletes, supply: join(server.address.folder, 'objects'), ...how }));
}

/** The name of the content that a file or link has now. */
export function contentAt(path: string): string {
  return lstatSync(path).isSymbolicLink() ? digestOf(readlinkSync(path, 'buffer')) : hashFile(path);
}
