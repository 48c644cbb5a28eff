import { chmodSync, lstatSync, type Stats } from 'node:fs';
import { dirname } from 'node:path';
import { unlessRefused } from '../../common/unless-refused.ts';
import { leadsToRepository, repositoryAt } from '../paths.ts';
import { RealFolders } from '../real-folders.ts';
import type { Site } from './site.ts';

/**
 * The stats of a file of a client workspace. Nothing for a folder, nor below a symlink, which leads out of the
 * workspace.
 */
export const fileOnDisk = (site: Site, local: string): Stats | undefined => fileFinder(site)(local);

/** The same for many files, with one lstat for each of their folders. */
export function fileFinder({ paths }: Site): (local: string) => Stats | undefined {
  const folders = new RealFolders(paths.root);
  return (local) => {
    const stats = folders.has(dirname(local)) ? lstatSync(paths.absolute(local), { throwIfNoEntry: false }) : undefined;
    return stats?.isFile() || stats?.isSymbolicLink() ? stats : undefined;
  };
}

/** `change` is what happens to a file of another account: it fails, or keeps its own mode. */
export function allowWriting(site: Site, local: string, change: typeof changeMode = chmodSync): void {
  const stats = fileOnDisk(site, local);
  if (stats?.isFile() && !(stats.mode & 0o200)) change(site.paths.absolute(local), (stats.mode & 0o777) | 0o200);
}

/** Whether a file belongs to a repository of Git or its like that is on disk. It is a whole, of which nothing may be replaced. */
export function isInRepository({ paths }: Site, local: string): boolean {
  const repository = repositoryAt(local);
  return repository !== undefined && !!lstatSync(paths.absolute(repository), { throwIfNoEntry: false });
}

/** Makes a file read-only, as all files are that aren't open. Git and its like couldn't go on with theirs. */
export function forbidWriting(site: Site, local: string): void {
  const stats = leadsToRepository(local) ? undefined : fileOnDisk(site, local);
  if (stats?.isFile() && stats.mode & 0o222) changeMode(site.paths.absolute(local), stats.mode & 0o555);
}

/** A file that a container or another account has written keeps its own mode. */
export const changeMode = (path: string, mode: number): void => unlessRefused(() => chmodSync(path, mode));
