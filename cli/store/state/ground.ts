import { ObjectWriter } from '../contents/objects.ts';
import type { State, Store } from './state.ts';
import { differences, editTree, sameContent, TreeReader, type Edit } from '../contents/tree.ts';
import type { Version } from './version-list.ts';

// Besides its files, a version stores its ground: the tree of server revisions that these files are based on. Its
// changes are the differences between the two. See docs/versions-and-server.md.

/** The key of the ground in `Version.taken`. */
export const serverLine = 'ORVIK_SERVER';

/** The ground of a version: its own, or that of the nearest ancestor with one. Empty before there is a server. */
export function groundOf({ given, versions }: State, version: Version | undefined): string {
  if (given === undefined) return '';
  for (let at = version; at; at = versions.get(at.parent)) {
    const ground = at.taken?.[serverLine];
    if (ground !== undefined) return ground;
  }
  return '';
}

/** All versions, parents before children. */
export const inOrder = ({ versions }: Pick<State, 'versions'>): Version[] =>
  [...versions].sort((a, b) => a.date - b.date);

/** The grounds of all versions. */
export function groundsOf(state: Pick<State, 'versions'>): Map<string, string> {
  const grounds = new Map<string, string>();
  for (const { hash, parent, taken } of inOrder(state))
    grounds.set(hash, taken?.[serverLine] ?? grounds.get(parent) ?? '');
  return grounds;
}

/** Stores the ground of a version, unless it inherits the same one from its parent (`below`). */
export function setGround(version: Version, ground: string, below: string): void {
  const { [serverLine]: _, ...others } = version.taken ?? {};
  const taken = ground === below ? others : { ...others, [serverLine]: ground };
  if (Object.keys(taken).length) version.taken = taken;
  else delete version.taken;
}

/**
 * The ground of a new version with these files: for those that it changes, the server revision in the workspace now. A
 * file that was submitted with this very content still counts as a change of the version.
 */
export async function groundFor(store: Store, state: State, tree: string): Promise<string> {
  const { given } = state;
  if (given === undefined) return '';
  const head = state.versions.get(state.head.hash);
  const before = groundOf(state, head);
  const reader = new TreeReader(store.folder);
  const edits: Edit[] = [];
  for (const { path, to } of differences(reader, head?.tree ?? '', tree)) {
    const now = reader.file(given, path);
    const isOwn = head && sameContent(now, to);
    if (!isOwn && !sameContent(now, reader.file(before, path))) edits.push([path, now]);
  }
  return editFolder(store, reader, before, edits);
}

/** After a restore, the replaced files (`isPlaced`) are based on the ground of their version. Updates `State.given`. */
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

/** `editTree` that is durable when it returns. */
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
