import { lstatSync, mkdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { diskPath } from './disk-names.ts';
import { Failure } from './failure.ts';

/**
 * The folders below a workspace or a store. Either may come from elsewhere, with a symlink in place of a folder, which
 * leads to files of others. So whoever writes, moves or deletes anything there asks for its folder here, by what lies on
 * disk: names alone don't tell, since some disks take several for one.
 */
export class RealFolders {
  readonly root: string;
  private readonly seen = new Set(['.']);

  constructor(root: string) {
    this.root = root;
  }

  /** Whether there is such a folder, and no symlink on the way to it. Looks at each folder once. */
  has(folder: string): boolean {
    const isThere = this.seen.has(folder) || this.find(folder, (parent) => this.has(parent));
    if (isThere) this.seen.add(folder);
    return isThere;
  }

  /**
   * The same at this moment, for whoever is about to write, or to read what will be sent: in a shared workspace, somebody
   * may have put a symlink in the place of any folder since.
   */
  hasStill(folder: string): boolean {
    return folder === '.' || this.find(folder, (parent) => this.hasStill(parent));
  }

  /** Makes a folder unless it exists. False when something else is in its place, or in that of one above it. */
  make(folder: string): boolean {
    if (this.hasStill(folder)) return true;
    if (!this.make(dirname(folder))) return false;
    try {
      mkdirSync(diskPath(this.root, folder));
    } catch (error) {
      // Another thread was faster, or it is no folder.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
    return this.hasStill(folder);
  }

  /** Makes a folder unless it was there before. Fails where that can't be. */
  need(folder: string): void {
    if (!this.has(folder) && !this.make(folder))
      throw new Failure('refused', `${join(this.root, folder)} is a link or a file, so nothing is written there.`);
  }

  private find(folder: string, hasParent: (parent: string) => boolean): boolean {
    const isInside = basename(folder) !== '..' && hasParent(dirname(folder));
    return isInside && (lstatSync(diskPath(this.root, folder), { throwIfNoEntry: false })?.isDirectory() ?? false);
  }
}
