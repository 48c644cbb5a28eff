import { host } from '../system/host.ts';
import { joinPath, normalizePath } from './paths.ts';

/** Folders that nothing in the program may delete or move away. Their parents and children are free. */
export function isProtectedPath(path: string): boolean {
  const { home } = host().boot;
  const own = ['Documents', 'Downloads', 'Desktop'].map((name) => joinPath(home, name));
  const wanted = normalizePath(path).toLowerCase();
  return ['C:', 'C:/', 'D:', 'D:/', '/', '~', home, ...own].some(
    (entry) => normalizePath(entry).toLowerCase() === wanted,
  );
}
