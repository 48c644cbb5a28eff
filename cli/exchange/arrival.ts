import { submittedChangelists } from '../server/changelists.ts';
import { noteExchange, syncedAt } from '../server/exchanges.ts';
import { currentLayers, setGround, type Layers } from '../store/state/ground.ts';
import { topFolders } from '../store/scan/scan.ts';
import type { State } from '../store/state/state.ts';
import { sameContent, type Edit, type Item } from '../store/contents/tree.ts';
import { writeVersion } from '../store/state/version-files.ts';
import type { Version } from '../store/state/version-list.ts';
import { addVersion } from '../store/versions.ts';
import { follow, isEdited, layFoundation, moveOn, renewFoundation, rootOf, Trees, type Settle } from './layers.ts';
import { textOf, type Work } from './work.ts';

export interface Arriving {
  /** Whether the sync adds a version on top, shows its files in the first version, or adds none. */
  versions: 'stack' | 'rebase' | 'same';
  /** The changelist that the sync leads to. */
  change: number;
  /** All files that the sync adds, replaces or deletes. */
  coming: readonly Edit[];
  /** Those of them that somebody chose to keep as they are on disk, with the hashes of their contents. */
  kept: ReadonlyMap<string, string>;
  isTracked(edit: Edit): boolean;
}

/**
 * Prepares what a sync does to the versions. When it replaces a file that the current version has changed, the new
 * files become a version on top, since the folder always shows the current version.
 */
export function takeIn(work: Work, state: State, arriving: Arriving): Settle {
  const trees = new Trees(work.store.folder);
  const given = trees.edit(state.given ?? '', arriving.coming);
  const number = arriving.versions === 'same' ? 0 : newestHere(work, arriving.change);
  const head = state.versions.get(state.head.hash);
  const stacks = arriving.versions === 'stack' && head !== undefined;
  const before = currentLayers(state);
  const next = trees.over(before, given);
  const settleBelow = stacks ? undefined : takeInBelow(work, state, trees, { ...arriving, given, number });
  if (stacks) moveOn(state, trees, given);
  const { replaced, top } = onTop(trees, next, arriving);
  const isNew = stacks && syncedAt(work.server, work.client.name, head.hash) !== number;
  const comesOnTop =
    replaced.length > 0 || (stacks && (isNew || top.tree !== before.tree || top.ground !== before.ground));
  const stage = state.stage === null ? null : trees.edit(state.stage, replaced);
  return async () => {
    await trees.writer.settle();
    await settleBelow?.();
    const current = state.versions.get(state.head.hash);
    if (head && comesOnTop) {
      const message = number ? textOf(work, number) : 'Files from the server';
      const { hash } = addVersion(work.store, state, top.tree, message, { ground: top.ground });
      if (number) noteExchange(work.server, work.client.name, hash, number, 'sync');
    } else if (current && top.ground !== next.ground) {
      setGround(current, top.ground);
      writeVersion(work.store, current);
    }
    state.stage = stage === topFolders(state).head ? null : stage;
  };
}

/**
 * The current version with the files that are on disk after the sync: of its own changes, only those that were kept.
 */
function onTop(
  trees: Trees,
  next: Layers,
  { coming, kept, isTracked }: Arriving,
): { replaced: readonly Edit[]; top: Layers } {
  const fileIn = (path: string): Item | undefined => trees.reader.file(next.tree, path);
  const replaced = coming.filter(
    (edit) => !kept.has(edit[0]) && isTracked(edit) && !sameContent(fileIn(edit[0]), edit[1]),
  );
  // A file that was kept counts from now on as a change of the server's new revision.
  const over = coming.filter(([path]) => kept.has(path) && kept.get(path) === (fileIn(path)?.hash ?? ''));
  const ground = trees.edit(trees.edit(next.ground, replaced), over);
  return { replaced, top: { tree: trees.edit(next.tree, replaced), ground } };
}

/** Rebases all versions onto the new files of the server, which the first version then shows. */
function takeInBelow(
  work: Work,
  state: State,
  trees: Trees,
  { versions, given, number }: Pick<Arriving, 'versions'> & { given: string; number: number },
): Settle {
  const root = rootOf(state);
  const showsServer = root && !isEdited(trees, root);
  const settle = follow(work.store, state, trees, given);
  return async () => {
    await settle();
    if (versions !== 'same' || !root) found(work, state, { root: showsServer ? root : undefined, number, given });
  };
}

/**
 * Once the current version is removed, the folder stands on the one below. Of what the server has given since, that one
 * shows all that it didn't change itself: else the files of others would count as changes here.
 */
export async function takePlaceOf(removed: string, work: Work, state: State): Promise<void> {
  const { server, client, store } = work;
  const current = state.versions.get(state.head.hash);
  if (!current) return;
  const trees = new Trees(store.folder);
  const given = state.given!;
  const settle = follow(store, state, trees, given, [current]);
  await trees.writer.settle();
  await settle();
  const number = syncedAt(server, client.name, removed);
  if (number && current === rootOf(state) && !isEdited(trees, current))
    found(work, state, { root: current, number, given });
}

/** Makes the first version show the server's files: the one that did so before, or a new one below all others. */
function found(
  work: Work,
  state: State,
  { root, number, given }: { root: Version | undefined; number: number; given: string },
): void {
  const { server, client, store } = work;
  const before = root && syncedAt(server, client.name, root.hash);
  if (root && before === (number || undefined)) return;
  const text = number ? textOf(work, number) : '';
  // Keep a message that somebody has changed.
  const isNamed = root?.message && root.message !== (before && textOf(work, before));
  const version = root
    ? renewFoundation(state, root, isNamed ? root.message : text)
    : layFoundation(state, text, given);
  writeVersion(store, version);
  if (number) noteExchange(server, client.name, version.hash, number, 'sync');
}

/** The newest changelist up to this one that has files in the client workspace; 0 for none. */
function newestHere({ server, view }: Work, change: number): number {
  if (!change) return 0;
  const [newest] = submittedChangelists(server, view.rangesBelow(''), { from: change, limit: 1 });
  return newest?.number ?? 0;
}
