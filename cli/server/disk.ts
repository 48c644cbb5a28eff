import { chmodSync, existsSync, lstatSync, type Stats } from 'node:fs';
import { dirname } from 'node:path';
import type { Site } from './site.ts';

/** What lies on disk where a client workspace has a file; folders count as nothing. */
export function fileOnDisk({ paths }: Site, local: string): Stats | undefined {
  try {
    const stats = lstatSync(paths.absolute(local), { throwIfNoEntry: false });
    return stats?.isFile() || stats?.isSymbolicLink() ? stats : undefined;
  } catch (error) {
    // Something above it is a file.
    if ((error as NodeJS.ErrnoException).code === 'ENOTDIR') return undefined;
    throw error;
  }
}

/** Looks at many files. Where a folder is missing, none of its files is looked for. */
export function fileFinder(site: Site): (local: string) => Stats | undefined {
  const missing = new Map([['.', false]]);
  const isMissing = (folder: string): boolean => {
    let found = missing.get(folder);
    if (found === undefined) {
      found = isMissing(dirname(folder)) || !existsSync(site.paths.absolute(folder));
      missing.set(folder, found);
    }
    return found;
  };
  return (local) => (isMissing(dirname(local)) ? undefined : fileOnDisk(site, local));
}

export function allowWriting({ paths }: Site, local: string): void {
  const path = paths.absolute(local);
  const stats = lstatSync(path);
  if (stats.isFile() && !(stats.mode & 0o200)) chmodSync(path, (stats.mode & 0o777) | 0o200);
}

/** Makes a file read-only, as all are that nobody has opened. */
export function forbidWriting(site: Site, local: string): void {
  const stats = fileOnDisk(site, local);
  if (stats?.isFile() && stats.mode & 0o222) chmodSync(site.paths.absolute(local), stats.mode & 0o555);
}
