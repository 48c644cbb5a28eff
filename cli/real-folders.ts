import { lstatSync, mkdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { diskPath } from './disk-names.ts';
import { Failure } from './failure.ts';

/**
 * The folders below a workspace or a store. Either may come from elsewhere, with a symlink in place of a folder, which
 * leads to files of others. So whoever writes, moves or deletes anything there asks for its folder here, by what lies on
 * disk: names alone don't tell, since some disks take several for one.
 *
 * Folders that were seen are remembered, also while several threads write: no file or symlink takes the place of a folder.
 */
export class RealFolders {
  readonly root: string;
  private readonly seen = new Set(['.']);

  constructor(root: string) {
    this.root = root;
  }

  /** Whether there is such a folder, and no symlink on the way to it. */
  has(folder: string): boolean {
    return this.seen.has(folder) || this.find(folder);
  }

  /** Makes a folder unless it exists. False when something else is in its place, or in that of one above it. */
  make(folder: string): boolean {
    // Not by what was seen: somebody may have deleted it since.
    if (folder === '.' || this.find(folder)) return true;
    if (!this.make(dirname(folder))) return false;
    try {
      mkdirSync(diskPath(this.root, folder));
    } catch (error) {
      // Another thread was faster, or it is no folder.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
    return this.find(folder);
  }

  /** Makes a folder unless it was there before. Fails where that can't be. */
  need(folder: string): void {
    if (!this.has(folder) && !this.make(folder))
      throw new Failure('refused', `${join(this.root, folder)} is a link or a file, so nothing is written there.`);
  }

  private find(folder: string): boolean {
    const isThere =
      basename(folder) !== '..' &&
      this.has(dirname(folder)) &&
      (lstatSync(diskPath(this.root, folder), { throwIfNoEntry: false })?.isDirectory() ?? false);
    if (isThere) this.seen.add(folder);
    return isThere;
  }
}
