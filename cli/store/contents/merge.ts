import { folderOf, leadsToRepository } from '../../paths.ts';
import { differences, sameContent, type Item, type Layers, type TreeReader } from './tree.ts';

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
  /** The server revisions that those are based on. */
  grounds: [path: string, item: Item | undefined][];
  /** Texts too: lines that fit together can still contradict each other. */
  conflicts: Both[];
}

/** What "theirs" was made of. */
export interface Origins {
  /** "Theirs" itself and the versions below it, newest first, down to the one at which they branched off. */
  line: readonly [Layers, ...Layers[]];
  /** All known trees of server revisions. */
  grounds: Iterable<string>;
}

/** Whether the newest change of a file was made on top of some other work, and not of what the server gave. */
function isMadeOn(reader: TreeReader, line: Origins['line'], path: string, work: Item | undefined): boolean {
  for (const { tree, ground } of line) {
    const file = reader.file(tree, path);
    // No change here: whatever work lies below was given up for what the server gave.
    if (sameContent(file, reader.file(ground, path))) return false;
    if (sameContent(file, work)) return true;
  }
  return false;
}

/** Whether a version has changed a file to this content. */
const isWorkOf = (reader: TreeReader, { tree, ground }: Layers, path: string, file: Item | undefined): boolean =>
  sameContent(reader.file(tree, path), file) && !sameContent(reader.file(ground, path), file);

/** The later one of two revisions, whose times are those of their submits. */
const newer = (one: Item | undefined, other: Item | undefined): Item | undefined =>
  (one?.mtime ?? 0) < (other?.mtime ?? 0) ? other : one;

/** Three-way merge of trees. What both sides have changed equally is in none of the lists. */
export function sortChanges(
  reader: TreeReader,
  trees: { base: string; ours: string; theirs: string },
  { line, grounds }: Origins,
): Sorted {
  const sorted: Sorted = { ours: [], theirs: [], grounds: [], conflicts: [] };
  const all = [...new Set(grounds)];
  const changed = new Map([...differences(reader, trees.base, trees.ours)].map((each) => [each.path, each]));
  for (const { path, from: base, to: theirs } of differences(reader, trees.base, trees.theirs)) {
    const own = changed.get(path);
    changed.delete(path);
    const ours = own ? own.to : base;
    // Nobody can choose a side of what versions no longer hold.
    if (sameContent(ours, theirs) || leadsToRepository(path)) continue;
    // Their change begins at the merge base, unless that is only what the server gave, and they have another revision now.
    let start = base;
    let ground = reader.file(line[0].ground, path);
    if (!sameContent(ground, base)) {
      const revisions = all.map((each) => reader.file(each, path)).filter((file) => sameContent(file, base));
      const given = revisions.reduce(newer, undefined);
      const latest = newer(ground, given);
      // After a sync, no version may know the revision any more. Then it is one if none of theirs has made it.
      const isGiven = given || !base || (ground && !line.some((each) => isWorkOf(reader, each, path, base)));
      // The base is work that they have gone on with. If it was submitted since, that revision is in their file.
      if (isMadeOn(reader, line, path, base)) ground = latest;
      // Where only they have a newer revision, it comes with their change.
      else if (isGiven && (own || latest !== ground)) start = ground;
    }
    if (sameContent(start, theirs)) sorted.ours.push(path);
    else if (sameContent(start, ours)) {
      sorted.theirs.push([path, theirs]);
      sorted.grounds.push([path, ground]);
    } else sorted.conflicts.push({ path, base: start, ours, theirs });
  }
  for (const path of changed.keys()) sorted.ours.push(path);
  return sorted;
}

/** The first path that would be a file and a folder at the same time after the merge. */
export function findClash(reader: TreeReader, tree: string, taken: Sorted['theirs']): string | undefined {
  const gone = new Set(taken.flatMap(([path, item]) => (item ? [] : [path])));
  for (const [path, item] of taken) {
    if (!item) continue;
    for (let at = folderOf(path); at; at = folderOf(at)) if (reader.file(tree, at) && !gone.has(at)) return at;
    const here = reader.find(tree, path);
    if (here?.type !== 'D') continue;
    for (const [inner] of reader.files(here.hash, path)) if (!gone.has(inner)) return path;
  }
  return undefined;
}
