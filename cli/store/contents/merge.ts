import { differences, sameContent, type Item, type TreeReader } from './tree.ts';

/** A path that both sides have changed differently. An undefined item stands for a deleted file. */
export interface Both {
  path: string;
  base: Item | undefined;
  ours: Item | undefined;
  theirs: Item | undefined;
}

export interface Sorted {
  /** Changed only by us. */
  ours: string[];
  theirs: [path: string, item: Item | undefined][];
  /** Texts too: lines that fit together can still contradict each other. */
  conflicts: Both[];
}

/** Trees of server revisions (see ground.ts): the one that "theirs" was made of, and those of all versions. */
export interface Grounds {
  theirs: string;
  all: Iterable<string>;
}

/** Three-way merge of trees. What both sides have changed equally is in none of the lists. */
export function sortChanges(
  reader: TreeReader,
  trees: { base: string; ours: string; theirs: string },
  grounds: Grounds,
): Sorted {
  const sorted: Sorted = { ours: [], theirs: [], conflicts: [] };
  const all = [...new Set(grounds.all)];
  /**
   * Where the base is only what a server gave, a sync may have brought newer revisions to both sides. Then their change
   * begins at the revision that it was made of.
   */
  const baseOf = (path: string, base: Item | undefined): Item | undefined =>
    all.some((ground) => sameContent(reader.file(ground, path), base)) ? reader.file(grounds.theirs, path) : base;
  const changed = new Map([...differences(reader, trees.base, trees.ours)].map((each) => [each.path, each]));
  for (const { path, from: base, to: theirs } of differences(reader, trees.base, trees.theirs)) {
    const own = changed.get(path);
    const start = baseOf(path, base);
    // A sync may have gone back there to before that revision, which undoes nothing here.
    const isOlder = base !== undefined && (start === undefined || start.mtime < base.mtime);
    if (!own && !isOlder) {
      sorted.theirs.push([path, theirs]);
      continue;
    }
    changed.delete(path);
    const ours = own ? own.to : base;
    const both: Both = { path, base: start, ours, theirs };
    if (sameContent(ours, theirs)) continue;
    if (sameContent(start, theirs)) sorted.ours.push(path);
    else if (sameContent(start, ours)) sorted.theirs.push([path, theirs]);
    else sorted.conflicts.push(both);
  }
  for (const path of changed.keys()) sorted.ours.push(path);
  return sorted;
}

/** The first path that would be a file and a folder at the same time after the merge. */
export function findClash(reader: TreeReader, tree: string, taken: Sorted['theirs']): string | undefined {
  const gone = new Set(taken.flatMap(([path, item]) => (item ? [] : [path])));
  for (const [path, item] of taken) {
    if (!item) continue;
    for (let at = path.lastIndexOf('/'); at > 0; at = path.lastIndexOf('/', at - 1)) {
      const above = reader.find(tree, path.slice(0, at));
      if (above && above.type !== 'D' && !gone.has(path.slice(0, at))) return path.slice(0, at);
    }
    const here = reader.find(tree, path);
    if (here?.type !== 'D') continue;
    for (const [inner] of reader.files(here.hash, path)) if (!gone.has(inner)) return path;
  }
  return undefined;
}
