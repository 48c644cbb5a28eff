import { relative, sep } from 'node:path';
import { Failure } from '../../failure.ts';
import { leadsOut, realPath } from '../../paths.ts';
import { findChangelist } from '../../server/changelists.ts';
import { openSite, type Site } from '../../server/site.ts';
import type { CommandLine } from '../../settings.ts';
import type { Store } from '../../store/state/model.ts';
import { openStore } from '../../store/state/state.ts';

/**
 * A workspace with both a version store and a client workspace on a server. Their roots are usually the same folder,
 * but either may lie in the other. Lock order: the store first, then the server.
 */
export interface Work extends Site {
  store: Store;
  /** The folder of the client workspace that the version store covers; empty for all of it. */
  scope: string;
  /** Whether the version store covers a path of the client workspace. */
  isInStore(local: string): boolean;
  /** Converts a path of the client workspace to one of the store, and refuses one that the store doesn't cover. */
  inStore(local: string): string;
  /** The other way round; nothing for a path outside the client workspace. */
  fromStore(path: string): string | undefined;
  /** The depot path of a file of the store, if the client workspace has a place for it. */
  depotOf(path: string): string | undefined;
}

export const openWork = (input: CommandLine): Work => workOf(openSite(input), openStore(input.workdir));

/** The version store of a folder, if there is one: many server commands work without. */
export function findStore(workdir: string): Store | undefined {
  try {
    return openStore(workdir);
  } catch (error) {
    if (error instanceof Failure) return undefined;
    throw error;
  }
}

/** The rest of a path below a folder; nothing for one that lies elsewhere. */
const below = (folder: string, path: string): string | undefined =>
  !folder ? path : path.startsWith(`${folder}/`) ? path.slice(folder.length + 1) : undefined;

const within = (folder: string, path: string): string => (folder ? `${folder}/${path}` : path);

export function workOf(site: Site, store: Store): Work {
  const [client, own] = [realPath(site.client.root), realPath(store.root)];
  const way = (from: string, to: string): string => {
    const found = relative(from, to);
    return leadsOut(found) ? '' : found.split(sep).join('/');
  };
  // One of them is empty, or both.
  const [scope, above] = [way(client, own), way(own, client)];
  const fromStore = (path: string): string | undefined => {
    const inner = below(above, path);
    return inner === undefined ? undefined : within(scope, inner);
  };
  return {
    ...site,
    store,
    scope,
    fromStore,
    depotOf(path) {
      const local = fromStore(path);
      return local === undefined ? undefined : site.view.toDepot(local);
    },
    isInStore: (local) => below(scope, local) !== undefined,
    inStore(local) {
      const inner = below(scope, local);
      if (inner !== undefined) return within(above, inner);
      throw new Failure('refused', `"${local}" lies outside the workspace in ${own}. Do this in ${client} instead.`);
    },
  };
}

/** The message of a version that shows a changelist. */
export const textOf = ({ server }: Work, change: number): string =>
  findChangelist(server, change).desc.trim() || `Changelist ${change}`;
