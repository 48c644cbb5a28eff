import { ObjectWriter } from './objects.ts';
import type { State, Store } from './state.ts';
import { differences, editTree, sameContent, TreeReader, type Edit } from './tree.ts';
import type { Version } from './version-list.ts';

// A server gives files, and people change them. So each version knows, beside its files, what these were made of: its
// ground, a top folder as well. Where both are the same, nobody has changed anything.

/** Stands among the lines of work that a version has something in common with. */
export const serverLine = 'ORVIK_SERVER';

/** The ground of a version: its own, or that of the next version below that names one. Empty where no server gave any. */
export function groundOf({ versions }: Pick<State, 'versions'>, version: Version | undefined): string {
  for (let at = version; at; at = versions.get(at.parent)) {
    const ground = at.taken?.[serverLine];
    if (ground !== undefined) return ground;
  }
  return '';
}

/** The versions from the first ones on: none comes before the one that it stands on. */
export const inOrder = ({ versions }: Pick<State, 'versions'>): Version[] =>
  [...versions].sort((a, b) => a.date - b.date);

/** The grounds of all versions. */
export function groundsOf(state: Pick<State, 'versions'>): Map<string, string> {
  const grounds = new Map<string, string>();
  for (const { hash, parent, taken } of inOrder(state))
    grounds.set(hash, taken?.[serverLine] ?? grounds.get(parent) ?? '');
  return grounds;
}

/** Names the ground of a version, unless the one below it has the same. */
export function setGround(version: Version, ground: string, below: string): void {
  const { [serverLine]: _, ...others } = version.taken ?? {};
  const taken = ground === below ? others : { ...others, [serverLine]: ground };
  if (Object.keys(taken).length) version.taken = taken;
  else delete version.taken;
}

/**
 * What a new version with these files will have been made of: for the files that it changes, what the server has given
 * for them by now. One that was submitted as it is here still counts as a change of this version.
 */
export async function groundFor(store: Store, state: State, tree: string): Promise<string> {
  const head = state.versions.get(state.head.hash);
  const before = groundOf(state, head);
  const { given } = state;
  if (given === undefined) return before;
  const reader = new TreeReader(store.folder);
  const edits: Edit[] = [];
  for (const { path, to } of differences(reader, head?.tree ?? '', tree)) {
    const now = reader.file(given, path);
    const isOwn = head && sameContent(now, to);
    if (!isOwn && !sameContent(now, reader.file(before, path))) edits.push([path, now]);
  }
  return editFolder(store, reader, before, edits);
}

/**
 * The files of a version have come into the folder, and stand there on its ground. Those that stay as they are keep what
 * they were made of.
 */
export async function standOn(
  store: Store,
  state: State,
  ground: string,
  isPlaced: (path: string) => boolean,
): Promise<void> {
  const { given } = state;
  if (given === undefined || given === ground) return;
  const reader = new TreeReader(store.folder);
  const edits = [...differences(reader, given, ground)]
    .filter(({ path }) => isPlaced(path))
    .map(({ path, to }): Edit => [path, to]);
  state.given = await editFolder(store, reader, given, edits);
}

/** A top folder with some changes, safe on the disk. */
export async function editFolder(
  { folder }: Store,
  reader: TreeReader,
  tree: string,
  edits: readonly Edit[],
): Promise<string> {
  if (!edits.length) return tree;
  const writer = new ObjectWriter(folder);
  const edited = editTree(reader, writer, tree, edits);
  await writer.settle();
  return edited;
}
