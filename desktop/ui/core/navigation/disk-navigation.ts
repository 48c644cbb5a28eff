import { isTrusted } from '../../../../common/trusted-store.ts';
import { host } from '../system/host.ts';
import { isDirectoryPath, lstatMany } from '../files/file-system.ts';
import { joinPath, tidyPath, parentPath, relativePath, resolvePath } from '../files/paths.ts';
import { enteredWorkspaces } from './entered-workspaces.ts';

/** A folder of the disk, and the workspace that it belongs to. */
export interface DiskNavigation {
  /** In normal form. */
  readonly absPath: string;
  readonly isInWorkspace: boolean;
  /** The workspace's root, or the empty text. */
  readonly workspacePath: string;
  /** From the root to the folder; "." at the root, empty outside a workspace. */
  readonly workspaceRelPath: string;
}

export function emptyNavigation(): DiskNavigation {
  return { absPath: '', isInWorkspace: false, workspacePath: '', workspaceRelPath: '' };
}

/** Tells a repeated announcement of the same place from a move. */
export function sameNavigation(a: DiskNavigation, b: DiskNavigation): boolean {
  return (
    a.absPath === b.absPath &&
    a.isInWorkspace === b.isInWorkspace &&
    a.workspacePath === b.workspacePath &&
    a.workspaceRelPath === b.workspaceRelPath
  );
}

/** The path behind a "file:" address, as browsers and file managers copy it. */
function fromFileAddress(address: string): string {
  const match = /^file:\/\/([^/\\]*)(.*)$/is.exec(address);
  if (!match) return address;
  const [, server, rest] = match as unknown as [string, string, string];
  let path = rest;
  try {
    path = decodeURIComponent(rest);
  } catch {
    // A "%" that escapes nothing: the address was put together by hand and is meant as it stands.
  }
  if (host().boot.platform !== 'win32') return path;
  return server && server !== 'localhost' ? `//${server}${path}` : path.replace(/^\/(?=[a-z]:)/i, '');
}

/** Backslashes doubled by a program that quoted the path are made single; the two before a server's name stay. */
function singleBackslashes(path: string): string {
  const isShare = /^\\\\[^\\]/.test(path);
  return (isShare ? '\\' : '') + path.replaceAll('\\\\', '\\');
}

/** What a person typed or pasted, as a path in normal form. */
export function sanitizeAddress(text: string): string {
  const known = ['Desktop', 'Documents', 'Downloads'].find((name) => name.toLowerCase() === text.toLowerCase());
  if (known) return joinPath(host().boot.home, known);
  if (/^~(?=$|[/\\])/.test(text)) return joinPath(host().boot.home, text.slice(1));
  // Only a quoted path loses its quotes: the name of a folder may end with one.
  let path = fromFileAddress(text.replace(/^"(.*?)"?$/s, '$1'));
  if (host().boot.platform === 'win32') path = singleBackslashes(path).replace(/^[a-z]:$/i, '$&\\');
  return tidyPath(path);
}

/**
 * The nearest of these folders, each in the next one, that holds a store that counts. Whoever has come into a workspace by its
 * top folder stays in it on the way down, also where the folders belong to others: a team's store counts only in the very
 * folder that holds it, and that is where the commands run. All is asked for in one go, since every move waits for this.
 */
async function findRoot(folders: readonly string[]): Promise<string | undefined> {
  const stores = folders.map((folder) => joinPath(folder, '.orvik'));
  // With "/.", a link stands for the folder that it leads to.
  const found = await lstatMany([...stores, ...folders.map((folder) => `${folder}/.`)]);
  const holders = found.splice(stores.length);
  const nearest = holders.findIndex(Boolean);
  const entered = enteredWorkspaces();
  for (const [index, store] of found.entries()) {
    if (!store?.isDirectory && !(store?.isSymbolicLink && (await isDirectoryPath(stores[index]!)))) continue;
    const folder = folders[index]!;
    const below = nearest < index && !entered.includes(folder) ? holders[nearest]! : undefined;
    if (isTrusted(host().boot.uid, store, holders[index]!, below)) return folder;
  }
  return undefined;
}

/** Finds the workspace of a path, which need not exist itself. */
export async function findOrvik(path: string): Promise<DiskNavigation> {
  const folders: string[] = [];
  // A relative path has no place on the disk, and so no workspace.
  let folder = path && resolvePath(path) === path ? path : '';
  while (folder && folder !== folders.at(-1)) {
    folders.push(folder);
    folder = parentPath(folder);
  }
  const root = await findRoot(folders);
  if (root === undefined) return { ...emptyNavigation(), absPath: path };
  return {
    absPath: path,
    isInWorkspace: true,
    workspacePath: root,
    workspaceRelPath: relativePath(root, path) || '.',
  };
}
