import type { Crumb } from '../../core/index.ts';

/** The folders on the way to one of a version. On Windows nothing stands for the root. */
export function buildAddressCrumbs(relpath: string, onWindows: boolean): Crumb[] {
  const parts = relpath.split('/').filter(Boolean);
  if (!parts.length) return onWindows ? [] : [{ label: '', path: '/' }];
  return parts.map((label, index) => ({ label, path: parts.slice(0, index + 1).join('/') }));
}

/** The folder that a crumb stands for, as the version knows it. */
export const folderOfCrumb = ({ path }: Crumb): string => path.replace(/^\/+/, '');
