import { chmodSync, lstatSync, mkdirSync, statSync } from 'node:fs';

/** Makes a folder that no other user of the machine can enter, and closes it to them where it is there already. */
export function makePrivate(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (process.platform === 'win32' || !(statSync(folder).mode & 0o077)) return;
  try {
    chmodSync(folder, 0o700);
  } catch (error) {
    console.error(`Other users can look into ${folder}: ${(error as Error).message}`); // it is somebody else's
  }
}

/**
 * Whether a folder is still the one that we made. Systems tidy away what lies in the temporary folder, and then another
 * user can take its name.
 */
export function isOwnFolder(path: string): boolean {
  const status = lstatSync(path, { throwIfNoEntry: false });
  if (!status?.isDirectory()) return false;
  return process.platform === 'win32' || (status.uid === process.getuid!() && (status.mode & 0o077) === 0);
}
