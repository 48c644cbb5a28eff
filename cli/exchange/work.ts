import { relative, sep } from 'node:path';
import { Failure } from '../failure.ts';
import { leadsOut, realPath } from '../paths.ts';
import { findChangelist } from '../server/changelists.ts';
import { openSite, type Site } from '../server/site.ts';
import type { Given } from '../settings.ts';
import { openStore, type Store } from '../store/state.ts';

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

export const openWork = (input: Given): Work => workOf(openSite(input), openStore(input.workdir));

/** The store of a folder, if there is one: much can be done on a server without versions. */
export function findStore(workdir: string): Store | undefined {
  try {
    return openStore(workdir);
  } catch (error) {
    if (error instanceof Failure) return undefined;
    throw error;
  }
}

export function workOf(site: Site, store: Store): Work {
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

/** How the version is called that shows a changelist. */
export const textOf = ({ server }: Work, change: number): string =>
  findChangelist(server, change).desc.trim() || `Changelist ${change}`;
