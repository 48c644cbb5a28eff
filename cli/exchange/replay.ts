import { randomName } from '../store/digest.ts';
import { ObjectWriter } from '../store/objects.ts';
import { topFolders } from '../store/scan.ts';
import { mainId, type Experiment, type State, type Store } from '../store/state.ts';
import { headIn, startOf } from '../store/timeline.ts';
import { differences, editTree, TreeReader, type Edit } from '../store/tree.ts';
import { messageOf, writeVersion } from '../store/version-files.ts';
import type { Version } from '../store/version-list.ts';
import { addVersion } from '../store/versions.ts';

/** The version that the current one goes back to. */
export function rootOf({ head, versions }: State): Version | undefined {
  let at = versions.get(head.hash);
  while (at && versions.has(at.parent)) at = versions.get(at.parent);
  return at;
}

/**
 * Gives the timeline a new first version, in the place of the old one or below it. It holds what the old one held, or
 * nothing. Returns its hash.
 */
export function beginAnew(state: State, message: string, replaces: string): string {
  const root = rootOf(state);
  const hash = randomName(32);
  if (root?.hash === replaces) {
    state.versions.put({ ...root, hash, message });
    forget(state, root.hash, hash);
  } else {
    const date = root ? root.date - 1 : Date.now();
    state.versions.put({ hash, parent: '', date, message, tree: '' });
    if (root) root.parent = hash;
    else {
      state.head = { hash, target: state.head.target || 'main' };
      state.references.push({ name: state.head.target, hash, experiment: state.active });
    }
  }
  return hash;
}

function forget(state: State, from: string, to: string): void {
  state.versions.delete(from);
  for (const version of state.versions) if (version.parent === from) version.parent = to;
  for (const reference of state.references) if (reference.hash === from) reference.hash = to;
  for (const experiment of state.experiments) if (experiment.base === from) experiment.base = to;
  if (state.head.hash === from) state.head.hash = to;
}

class Trees {
  readonly reader: TreeReader;
  readonly writer: ObjectWriter;
  /** Which changes the folders that were made have already. */
  private readonly edited = new Map<string, Iterable<Edit>>();

  constructor(folder: string) {
    this.reader = new TreeReader(folder);
    this.writer = new ObjectWriter(folder);
  }

  edit(tree: string, edits: Iterable<Edit>): string {
    if (this.edited.get(tree) === edits) return tree;
    const result = editTree(this.reader, this.writer, tree, edits);
    this.edited.set(result, edits);
    return result;
  }

  /** A folder that was made of another one, with the same changes over what has become of that one. */
  over(tree: string, before: string, after: string): string {
    if (tree === before) return after;
    if (before === after) return tree;
    const own = [...differences(this.reader, before, tree)];
    return this.edit(
      after,
      own.map(({ path, to }): Edit => [path, to]),
    );
  }

  /** What two folders had in common, with what both have become alike since. */
  common(before: string, ours: string, theirs: string): string {
    const apart = new Set([...differences(this.reader, ours, theirs)].map(({ path }) => path));
    const alike = [...differences(this.reader, before, ours)].filter(({ path }) => !apart.has(path));
    return this.edit(
      before,
      alike.map(({ path, to }): Edit => [path, to]),
    );
  }
}

/** Brings to the disk what was prepared, and puts it into the versions. */
export type Settle = () => Promise<void>;

/** Prepares a version with changes on top of the others. What is staged stays so. */
export function stack(store: Store, state: State, message: string, changes: readonly Edit[]): Settle {
  const trees = new Trees(store.folder);
  const { head, stage } = topFolders(state);
  const tree = trees.edit(head, changes);
  const next = trees.edit(trees.over(stage, head, tree), changes);
  return async () => {
    await trees.writer.settle();
    addVersion(store, state, tree, message);
    if (next !== tree) state.stage = next;
  };
}

/**
 * The version at which an experiment has left Main is no longer as it was then. What both had in common is kept, or a merge
 * would take what is old in the experiment for its own change, and undo what others have done since.
 */
function keepCommon(trees: Trees, state: State, old: ReadonlyMap<string, string>): void {
  const treeOf = (experiment: Experiment): string => state.versions.get(headIn(state, experiment).hash)?.tree ?? '';
  const main = state.experiments.find(({ id }) => id === mainId)!;
  for (const experiment of state.experiments) {
    const { id } = experiment;
    const start = startOf(state, experiment);
    if (!start) continue;
    start.taken = { [id]: old.get(start.hash)!, ...start.taken };
    for (const { taken } of state.versions)
      if (taken?.[id] !== undefined) taken[id] = trees.common(taken[id], treeOf(main), treeOf(experiment));
  }
}

/**
 * Prepares changes below all versions: the first one takes them in, and every other one keeps its own changes, path by path,
 * over what it stands on now. `onDisk` are those that the files of the workspace have taken: the current version has them
 * in any case, so that none of them counts as a change of the workspace.
 */
export function replay(store: Store, state: State, changes: readonly Edit[], onDisk: readonly Edit[]): Settle {
  const trees = new Trees(store.folder);
  const root = rootOf(state);
  const { head, stage } = topFolders(state);
  const old = new Map(Array.from(state.versions, ({ hash, tree }) => [hash, tree]));
  const current = state.versions.get(state.head.hash);
  // None is older than the one that it stands on.
  for (const version of [...state.versions].sort((a, b) => a.date - b.date)) {
    const parent = state.versions.get(version.parent);
    if (parent) version.tree = trees.over(version.tree, old.get(parent.hash)!, parent.tree);
    else if (version === root) version.tree = trees.edit(version.tree, changes);
    if (version === current) version.tree = trees.edit(version.tree, onDisk);
  }
  keepCommon(trees, state, old);
  const now = current?.tree ?? '';
  if (state.stage !== null) state.stage = trees.edit(trees.over(stage, head, now), onDisk);
  if (state.stage === now) state.stage = null;
  return async () => {
    await trees.writer.settle();
    for (const version of state.versions) {
      if (old.get(version.hash) === version.tree) continue;
      version.message = messageOf(store, version);
      writeVersion(store, version);
    }
  };
}
