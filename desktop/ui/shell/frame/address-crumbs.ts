import { GOOGLE_DRIVE_NAME, type Crumb } from '../../core/index.ts';

/** What the address bar has to know of the folder besides its path. */
export interface CrumbSurroundings {
  windows: boolean;
  dropbox?: { name: string; root: string };
  googleDrive?: string;
}

const segments = (path: string): string[] => path.split('/').filter((part) => part);

/** The crumbs of a normalised path. Cloud folders begin with the name of their service. */
export function addressCrumbs(path: string, { windows, dropbox, googleDrive }: CrumbSurroundings): Crumb[] {
  // Of another computer's folders, only the shared ones can be opened.
  const [share = '', computer, folder] = (windows && /^\/\/([^/]+)\/([^/]+)/.exec(path)) || [];
  const parts = [...(share ? [`${computer}/${folder}`] : []), ...segments(path.slice(share.length))];
  if (!parts.length) return windows ? [] : [{ label: '', path: '/' }];
  const root = share ? '//' : path.startsWith('/') ? '/' : '';
  const crumbs = parts.map((label, index) => ({ label, path: root + parts.slice(0, index + 1).join('/') }));
  // A bare drive letter would mean that drive's current folder.
  if (windows && parts[0]!.endsWith(':')) crumbs[0]!.path += '\\';

  const cloud = dropbox ?? (googleDrive ? { name: GOOGLE_DRIVE_NAME, root: googleDrive } : undefined);
  if (!cloud) return crumbs;
  return [{ label: cloud.name, path: cloud.root }, ...crumbs.slice(segments(cloud.root).length)];
}
