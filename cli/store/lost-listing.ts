import { Failure } from '../failure.ts';
import { CurrentReader, TreeReader, unlessLost, type LostListing } from './contents/tree.ts';
import { inOrder } from './state/ground.ts';
import type { State, Store } from './state/model.ts';
import { openStore, readState } from './state/state.ts';
import { messageOf } from './state/version-files.ts';
import type { Version } from './state/version-list.ts';

/** Says which version needs a folder that the store has lost, and what to do about it. */
export function explainLoss({ workdir }: { workdir: string }, { listing }: LostListing): Failure {
  const store = openStore(workdir);
  if (unlessLost(() => new TreeReader(store.folder, true).items(listing), undefined))
    return new Failure('refused', 'A part of the version store was lost. The server has brought it back: try again.');
  const state = readState(store);
  const holds = holderOf(store, listing);
  const damaged = inOrder(state).filter(({ tree, taken = {} }) => [tree, ...Object.values(taken)].some(holds));
  const last = damaged.at(-1);
  if (!last) return new Failure('refused', `The version store is damaged: ${elsewhere(state, holds)}`);
  const others = damaged.length > 1 ? ` and ${damaged.length - 1} older` : '';
  const isCurrent = damaged.some(({ hash }) => hash === state.head.hash);
  return new Failure(
    'refused',
    `The list of files of ${nameOf(store, last)}${others} is damaged or missing, perhaps until a cloud or a backup brings it back. ${
      isCurrent ? 'Create a new version of what is in the folder, then go on. ' : ''
    }If it stays lost, remove ${others ? 'these versions' : 'that version'}.`,
  );
}

export const nameOf = (store: Store, version: Version): string =>
  `the version "${messageOf(store, version)}" of ${new Date(version.date).toLocaleString('sv').slice(0, -3)}`;

const elsewhere = ({ stage }: State, holds: (tree: string) => boolean): string =>
  stage && holds(stage)
    ? "what is staged can't be read. Stage it again."
    : "the contents of a folder can't be read. Other versions may be intact.";

/** Tells whether a tree has a folder with this listing. */
function holderOf({ folder }: Store, listing: string): (tree: string) => boolean {
  const reader = new CurrentReader(folder);
  const known = new Map([[listing, true]]);
  const holds = (hash: string): boolean => {
    let found = known.get(hash);
    if (found === undefined) {
      found = [...reader.items(hash).values()].some((item) => item.type === 'D' && holds(item.hash));
      known.set(hash, found);
    }
    return found;
  };
  return holds;
}
