import { copyFileSync, linkSync, lstatSync, renameSync, rmSync, type Stats } from 'node:fs';
import { statsAt, temporaryPath } from './files.ts';

// Files of the workspace may be saved at any moment, also between a look at one and its replacement. What is replaced or
// deleted therefore keeps a second name until it is known that nobody has changed it on the way.

const isChangedSince = (stats: Stats | undefined, since: number): boolean =>
  stats !== undefined && stats.ctimeMs > since;

const isUntouched = (one: Stats, other: Stats): boolean =>
  one.ino === other.ino && one.size === other.size && one.mtimeMs === other.mtimeMs;

/**
 * Puts a new file in the place of whatever is there. Answers false, and leaves what is there, when that was changed
 * after the moment `since`; 0 stands for replacing it in any case.
 */
export function replaceUnlessChanged(from: string, to: string, since: number): boolean {
  const found = since ? statsAt(to) : undefined;
  if (isChangedSince(found, since)) return false;
  if (since && !found && lstatSync(from).isFile()) {
    // Unlike a new name, a second one never takes the place of a file.
    if (attempt(() => linkSync(from, to))) {
      rmSync(from);
      return true;
    }
    if (statsAt(to)) return false;
  }
  const old = `${from}-old`;
  if (!found?.isFile() || !attempt(() => linkSync(to, old))) {
    move(from, to);
    return true;
  }
  move(from, to);
  if (isUntouched(found, lstatSync(old))) {
    rmSync(old);
    return true;
  }
  renameSync(old, to);
  return false;
}

/** Deletes a file under the same condition. The folder is that of the store. */
export function removeUnlessChanged(path: string, since: number, folder: string): boolean {
  const found = since ? statsAt(path) : undefined;
  if (isChangedSince(found, since)) return false;
  const old = temporaryPath(folder);
  if (!found?.isFile() || !attempt(() => renameSync(path, old))) {
    rmSync(path, { force: true });
    return true;
  }
  const isSame = isUntouched(found, lstatSync(old));
  if (isSame || statsAt(path)) rmSync(old);
  else renameSync(old, path);
  return isSame;
}

/** Not every disk can give a file a second name, and the store may lie on another one than the file. */
function attempt(step: () => void): boolean {
  try {
    step();
    return true;
  } catch {
    return false;
  }
}

/** The store may lie on another disk than a folder of the workspace; then the file moves in two steps. */
function move(from: string, to: string): void {
  try {
    renameSync(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    const beside = `${to}.orvik-new`;
    rmSync(beside, { force: true });
    copyFileSync(from, beside);
    renameSync(beside, to);
    rmSync(from);
  }
}
