import { submittedChangelists } from '../../server/changelists.ts';
import { moveSubmit, noteExchange, submittedFrom, syncedAt } from '../../server/exchanges.ts';
import { currentLayers, setGround, type Layers } from '../../store/state/ground.ts';
import { readIgnoreFile, Rules } from '../../store/scan/rules.ts';
import { topFolders } from '../../store/scan/scan.ts';
import type { State } from '../../store/state/state.ts';
import { CurrentReader, sameContent, unlessLost, type Edit, type Item } from '../../store/contents/tree.ts';
import { writeVersion } from '../../store/state/version-files.ts';
import type { Version } from '../../store/state/version-list.ts';
import { addVersion } from '../../store/versions.ts';
import { follow, isEdited, layFoundation, moveOn, renewFoundation, rootOf, Trees, type Settle } from './layers.ts';
import { contentOnDisk, supply } from './server-contents.ts';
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
  /** The changelist, if the files went to the server from here: a version that is made for them is named after it. */
  submitted?: number | undefined;
}

/**
 * Prepares what a sync does to the versions. When it replaces a file that the current version has changed, the new
 * files become a version on top, since the folder always shows the current version.
 */
export function planVersions(work: Work, state: State, arriving: Arriving): Settle {
  const trees = new Trees(work.store.folder);
  const given = trees.edit(state.given ?? '', arriving.coming);
  const number = arriving.versions === 'same' ? (arriving.submitted ?? 0) : newestHere(work, arriving.change);
  const head = state.versions.get(state.head.hash);
  const stacks = arriving.versions === 'stack' && head !== undefined;
  const before = currentLayers(state);
  const next = unlessLost(() => trees.over(before, given), before);
  const settleBelow = stacks ? undefined : takeInBelow(work, state, trees, { ...arriving, given, number });
  if (stacks) moveOn(state, trees, given);
  // Where the current version can't be read, it stays: everything on disk counts as unsaved then.
  const known = unlessLost(() => onTop(trees, next, arriving), undefined);
  const { arrived, replaced, top } = known ?? { arrived: [], replaced: [], top: next };
  const isNew = stacks && syncedAt(work.server, work.client.name, head.hash) !== number;
  const comesOnTop =
    replaced.length > 0 || (stacks && known && (isNew || top.tree !== before.tree || top.ground !== before.ground));
  const stage = state.stage === null ? null : trees.edit(state.stage, arrived);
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

/** Files that went to the server from here. */
export interface Sent {
  change: number;
  /** Their paths in the version store. */
  paths: ReadonlySet<string>;
}

/**
 * Does to the versions what a sync of files does that are in the workspace already, as after a submit. Somebody may have
 * gone on with what was sent: that is a new change.
 */
export async function updateVersions(work: Work, state: State, coming: readonly Edit[], sent?: Sent): Promise<void> {
  const { store, server, client } = work;
  const { tree, ground } = currentLayers(state);
  const reader = new CurrentReader(store.folder);
  const kept = new Map<string, string>();
  for (const [path, item] of coming) {
    if (sent?.paths.has(path) || sameContent(reader.file(tree, path), reader.file(ground, path))) continue;
    const mine = contentOnDisk(work, work.fromStore(path)!);
    if (mine !== (item?.hash ?? '')) kept.set(path, mine);
  }
  const rules = new Rules(state.tracked, readIgnoreFile(store.root));
  const isTracked = ([path]: Edit): boolean => rules.covers(path);
  const before = state.head.hash;
  const submitted = sent?.change;
  const settle = planVersions(work, state, { versions: 'same', change: 0, coming, kept, isTracked, submitted });
  // What was sent, the version store had before the server.
  await Promise.all([sent ? undefined : supply(work, coming.filter(isTracked)), settle()]);
  if (submitted) moveSubmit(server, client.name, submitted, before, state.head.hash);
}

/**
 * The current version with the files that are on disk after the sync: of its own changes, only those that were kept.
 */
function onTop(
  trees: Trees,
  next: Layers,
  { coming, kept, isTracked }: Arriving,
): { arrived: readonly Edit[]; replaced: readonly Edit[]; top: Layers } {
  const fileIn = (path: string): Item | undefined => trees.reader.file(next.tree, path);
  const arrived = coming.filter((edit) => !kept.has(edit[0]) && isTracked(edit));
  const replaced = arrived.filter(([path, item]) => !sameContent(fileIn(path), item));
  // A file that was kept counts from now on as a change of the server's new revision.
  const over = coming.filter(([path]) => kept.has(path) && kept.get(path) === (fileIn(path)?.hash ?? ''));
  const ground = trees.edit(trees.edit(next.ground, replaced), over);
  return { arrived, replaced, top: { tree: trees.edit(next.tree, replaced), ground } };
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
export async function updateBelow(removed: string, work: Work, state: State): Promise<void> {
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

/** What the first version is called. An empty stream has no changelist to name it after. */
const nameAt = (work: Work, change: number): string => (change ? textOf(work, change) : 'Start of the stream');

/** Makes the first version show the server's files: the one that did so before, or a new one below all others. */
function found(
  work: Work,
  state: State,
  { root, number, given }: { root: Version | undefined; number: number; given: string },
): void {
  const { server, client, store } = work;
  const before = root && syncedAt(server, client.name, root.hash);
  if (root && before === (number || undefined)) return;
  const text = nameAt(work, number);
  // Keep a message that somebody has changed. The files of an empty server's first version were submitted from it.
  const namedAfter = root && (before ?? submittedFrom(server, client.name, root.hash));
  const isNamed = root?.message && ![0, namedAfter ?? 0].some((change) => root.message === nameAt(work, change));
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
