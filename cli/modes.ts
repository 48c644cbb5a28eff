import { lstatSync } from 'node:fs';
import { join } from 'node:path';
import { storeName } from './paths.ts';

/**
 * Whether the executable bits of the files in a workspace mean anything. Windows has none, and disks with FAT, NTFS or
 * on a network often show every file as executable: even the lock of the version store, which nobody runs.
 */
export function hasExecutableBits(root: string): boolean {
  const lock = lstatSync(join(root, storeName, 'lock'), { throwIfNoEntry: false });
  return process.platform !== 'win32' && !(lock && lock.mode & 0o100);
}
