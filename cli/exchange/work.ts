import { relative, sep } from 'node:path';
import { Failure } from '../failure.ts';
import { leadsOut, realPath } from '../paths.ts';
import { findChangelist } from '../server/changelists.ts';
import { openSite, type Site } from '../server/site.ts';
import type { Given } from '../settings.ts';
import { openStore, type Store } from '../store/state/state.ts';

/**
 * A workspace with both a version store and a client workspace on a server. Their roots are usually the same folder,
 * but either may lie in the other. Lock order: the store first, then the server.
 */
export interface Work extends Site {
  store: Store;
  /** The folder of the client workspace that the version store covers; empty for all of it. */
  scope: string;
  /** Converts a path of the client workspace to one of the store. */
  inStore(local: string): string;
  fromStore(path: string): string;
}

export const openWork = (input: Given): Work => workOf(openSite(input), openStore(input.workdir));

/** The version store of a folder, if there is one: many server commands work without. */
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

/** The message of a version that shows a changelist. */
export const textOf = ({ server }: Work, change: number): string =>
  findChangelist(server, change).desc.trim() || `Changelist ${change}`;
