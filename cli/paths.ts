import { existsSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { Failure } from './failure.ts';

/** The folder in a workspace that holds its store. */
export const storeName = '.orvik';

/** A folder as it was given, "~" included, as an absolute path. */
export function absolute(folder: string): string {
  return resolve(folder === '~' || folder.startsWith('~/') ? join(homedir(), folder.slice(1)) : folder);
}

/**
 * A path inside the root, as it was given in a folder, in the form in which it is stored: relative to the root, with
 * "/" between the names. The root itself is "". What leads out of the root, or into a store, is refused.
 */
export function inside(root: string, path: string, from = root): string {
  const full = resolve(from, path);
  const found = relative(root, full);
  if (leadsOut(found)) throw new Failure('refused', `"${path}" lies outside the workspace.`);
  const inner = sep === '/' ? found : found.split(sep).join('/');
  if (inner.split('/').includes(storeName))
    throw new Failure('refused', `"${path}" belongs to the store of a workspace.`);
  return inner;
}

/** Whether a folder is the root or lies below it, whatever links lead to either. */
export function isWithin(root: string, folder: string): boolean {
  return !leadsOut(relative(realPath(root), realPath(folder)));
}

/** Whether a relative path leaves the folder that it begins in. */
export const leadsOut = (way: string): boolean => isAbsolute(way) || way === '..' || way.startsWith(`..${sep}`);

/** The path without links, as far as it exists. */
export function realPath(path: string): string {
  if (existsSync(path) || path === dirname(path)) return realpathSync.native(path);
  return join(realPath(dirname(path)), basename(path));
}

/** What two paths have in common that lead to the same file on some systems: neither case nor accents set them apart. */
export const folded = (path: string): string => path.normalize('NFC').toLowerCase();

/** The same for the disks of this system. */
export const foldedHere = (path: string): string =>
  process.platform === 'win32' || process.platform === 'darwin' ? folded(path) : path;

/** The folder of a path with "/" between its names; the root is "", and so is the folder that holds it. */
export const folderOf = (path: string): string => path.slice(0, Math.max(0, path.lastIndexOf('/')));
