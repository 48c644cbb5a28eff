import { randomName } from '../store/digest.ts';
import { groundOf, groundsOf, inOrder, setGround } from '../store/ground.ts';
import { ObjectWriter } from '../store/objects.ts';
import { topFolders } from '../store/scan.ts';
import { mainId, type Experiment, type State, type Store } from '../store/state.ts';
import { headIn, startOf } from '../store/timeline.ts';
import { differences, editTree, TreeReader, type Edit } from '../store/tree.ts';
import { messageOf, writeVersion } from '../store/version-files.ts';
import type { Version } from '../store/version-list.ts';

/** The version that the current one goes back to. */
export function rootOf({ head, versions }: State): Version | undefined {
  let at = versions.get(head.hash);
  while (at && versions.has(at.parent)) at = versions.get(at.parent);
  return at;
}

/** Brings to the disk what was prepared. */
export type Settle = () => Promise<void>;

/** The files of a version, and what they were made of. */
export interface Layers {
  tree: string;
  ground: string;
}

/** Reads top folders and makes new ones, which are safe on the disk after `writer.settle()`. */
export class Trees {
  readonly reader: TreeReader;
  readonly writer: ObjectWriter;

  constructor(folder: string) {
    this.reader = new TreeReader(folder);
    this.writer = new ObjectWriter(folder);
  }

  edit(tree: string, edits: readonly Edit[]): string {
    return edits.length ? editTree(this.reader, this.writer, tree, edits) : tree;
  }

  /** What somebody has changed, over what the server has given by now. */
  over({ tree, ground }: Layers, given: string): Layers {
    if (tree === ground) return { tree: given, ground: given };
    if (ground === given) return { tree, ground };
    const own = [...differences(this.reader, ground, tree)];
    return {
      tree: this.edit(
        given,
        own.map(({ path, to }): Edit => [path, to]),
      ),
      ground: this.edit(
        given,
        own.map(({ path, from }): Edit => [path, from]),
      ),
    };
  }

  /** The files at some paths as another top folder has them. */
  pick(tree: string, paths: readonly string[]): Edit[] {
    return paths.map((path) => [path, this.reader.file(tree, path)]);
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

/** Whether a version holds anything but what the server has given. */
export function isEdited(trees: Trees, state: State, version: Version): boolean {
  return !differences(trees.reader, groundOf(state, version), version.tree).next().done;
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
    start.taken = { [id]: old.get(start.hash) ?? start.tree, ...start.taken };
    for (const { taken } of state.versions)
      if (taken?.[id] !== undefined) taken[id] = trees.common(taken[id], treeOf(main), treeOf(experiment));
  }
}

/**
 * Lets the versions take in what the server has given by now: every file that a version did not change follows, and its own
 * changes stay as they are. Returns what brings the versions to the disk.
 */
export function follow(store: Store, state: State, trees: Trees, given: string): Settle {
  const before = groundsOf(state);
  const now = new Map<string, string>();
  const old = new Map(Array.from(state.versions, ({ hash, tree }) => [hash, tree]));
  const { stage } = state;
  if (stage !== null) state.stage = trees.over({ tree: stage, ground: before.get(state.head.hash) ?? '' }, given).tree;
  for (const version of inOrder(state)) {
    const layers = trees.over({ tree: version.tree, ground: before.get(version.hash)! }, given);
    version.tree = layers.tree;
    now.set(version.hash, layers.ground);
    setGround(version, layers.ground, now.get(version.parent) ?? '');
  }
  keepCommon(trees, state, old);
  if (state.stage === topFolders(state).head) state.stage = null;
  return async () => {
    for (const version of state.versions) {
      if (old.get(version.hash) === version.tree && before.get(version.hash) === now.get(version.hash)) continue;
      version.message = messageOf(store, version);
      writeVersion(store, version);
    }
  };
}

/** Gives the timeline a first version that shows what the server has given, below all others. */
export function layFoundation(state: State, message: string, given: string): Version {
  const root = rootOf(state);
  const version: Version = {
    hash: randomName(32),
    parent: '',
    date: root ? root.date - 1 : Date.now(),
    message,
    tree: given,
  };
  if (root) {
    // It stands on what it was made of, not on what comes below it now.
    setGround(root, groundsOf(state).get(root.hash)!, given);
    root.parent = version.hash;
  } else {
    state.head = { hash: version.hash, target: state.head.target || 'main' };
    state.references.push({ name: state.head.target, hash: version.hash, experiment: state.active });
  }
  setGround(version, given, '');
  state.versions.put(version);
  return version;
}

/** Gives the first version another name and message: it shows another changelist now. */
export function renewFoundation(state: State, { hash: from, ...root }: Version, message: string): Version {
  const version: Version = { ...root, hash: randomName(32), message };
  const to = version.hash;
  state.versions.delete(from);
  state.versions.put(version);
  for (const each of state.versions) if (each.parent === from) each.parent = to;
  for (const reference of state.references) if (reference.hash === from) reference.hash = to;
  for (const experiment of state.experiments) if (experiment.base === from) experiment.base = to;
  if (state.head.hash === from) state.head.hash = to;
  return version;
}
