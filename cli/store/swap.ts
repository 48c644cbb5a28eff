import { copyFileSync, linkSync, lstatSync, renameSync, rmSync, type Stats } from 'node:fs';
import type { DiskPath } from './disk-names.ts';
import { statsAt } from './files.ts';
import { loadNative } from './native.ts';

// Files of the workspace may be saved at any moment, also between a look at one and its replacement. What has to go is
// therefore taken from its name first, and looked at again when nobody can save to that any more.

/** A moment by the clock of the disk, and by that of this machine. */
export interface Moment {
  disk: number;
  here: number;
}

/** A time that is yet to come was set under another clock, so it says nothing. */
export function isChangedSince(stats: Stats | undefined, { disk, here }: Moment): boolean {
  return stats !== undefined && stats.ctimeMs > disk && stats.ctimeMs <= disk + Date.now() - here + 2000;
}

const isUntouched = (one: Stats, other: Stats): boolean =>
  one.ino === other.ino && one.size === other.size && one.mtimeMs === other.mtimeMs;

/**
 * Puts a new file in the place of whatever is there. Answers false, and leaves what is there, when that was changed
 * after the moment `since`. Without one it is replaced in any case. The place is never empty, except where the disk
 * can't let files trade places: there the old one lies at `aside` for a moment.
 */
export function replaceUnlessChanged(
  from: string,
  to: DiskPath,
  since: Moment | undefined,
  aside: () => DiskPath,
): boolean {
  const found = since && statsAt(to);
  if (since && isChangedSince(found, since)) return false;
  const own = lstatSync(from);
  if (!since || !own.isFile() || (found && !found.isFile())) {
    move(from, to);
    return true;
  }
  if (!found) return takePlace(from, to);
  if (!exchange(from, to)) return replaceInSteps(from, to, found, aside);
  if (isUntouched(found, lstatSync(from))) {
    rmSync(from);
    return true;
  }
  exchange(from, to);
  // What somebody has saved once more since is newer.
  if (lstatSync(from).ino !== own.ino) renameSync(from, to);
  return false;
}

/** Answers false when somebody else has taken the place. */
function takePlace(from: string, to: DiskPath): boolean {
  // Unlike a new name, a second one never takes the place of another file.
  if (attempt(() => linkSync(from, to))) {
    rmSync(from);
    return true;
  }
  if (statsAt(to)) return false;
  move(from, to);
  return true;
}

function replaceInSteps(from: string, to: DiskPath, found: Stats, asideOf: () => DiskPath): boolean {
  const aside = asideOf();
  if (!attempt(() => renameSync(to, aside))) {
    move(from, to);
    return true;
  }
  try {
    return isUntouched(found, lstatSync(aside)) && takePlace(from, to);
  } finally {
    if (statsAt(to)) rmSync(aside);
    else renameSync(aside, to);
  }
}

type Exchange = (paths: Buffer) => boolean;
let native: Exchange | undefined;

/** Lets two files trade places in one step; false where that can't be done. */
function exchange(one: string, other: DiskPath): boolean {
  native ??= loadNative<Exchange>('swap') ?? (() => false);
  const end = Buffer.alloc(1);
  return native(Buffer.concat([Buffer.from(one), end, Buffer.from(other), end]));
}

/** Deletes a file under the same condition. It has the name `aside` for a moment. */
export function removeUnlessChanged(path: DiskPath, since: Moment | undefined, aside: string): boolean {
  const found = since && statsAt(path);
  if (since && isChangedSince(found, since)) return false;
  if (!found?.isFile() || !attempt(() => renameSync(path, aside))) {
    rmSync(path, { force: true });
    return true;
  }
  const isSame = isUntouched(found, lstatSync(aside));
  if (isSame || statsAt(path)) rmSync(aside);
  else renameSync(aside, path);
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
function move(from: string, to: DiskPath): void {
  try {
    renameSync(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    const ending = '.orvik-new';
    const beside = typeof to === 'string' ? to + ending : Buffer.concat([to, Buffer.from(ending)]);
    rmSync(beside, { force: true });
    copyFileSync(from, beside);
    renameSync(beside, to);
    rmSync(from);
  }
}
