import {
  basename,
  type DirListing,
  type DiskNavigation,
  extensionOf,
  PreviewType,
  previewTypeOf,
} from '../../core/index.ts';
import { type BrowserItem, type FolderEntry, PARENT_ENTRY } from '../../widgets/index.ts';
import { compareByName } from './item-filters.ts';

export const parentEntry: BrowserItem = {
  displayName: PARENT_ENTRY,
  previewType: PreviewType.IMAGE,
  renderClass: '',
  stats: {
    isDir: true,
    isPackage: false,
    basename: PARENT_ENTRY,
    ext: '',
    abspath: PARENT_ENTRY,
    relpath: PARENT_ENTRY,
    objectpath: PARENT_ENTRY,
  },
  hasDiskData: false,
};

/** Every folder has a way up but the root of a workspace. */
export function hasParentEntry({ isInWorkspace, workspaceRelPath }: DiskNavigation): boolean {
  return !isInWorkspace || !['', '.'].includes(workspaceRelPath);
}

/** `parent` leads from the workspace's root to the folder, and is missing outside a workspace. */
function itemOf(entry: FolderEntry, parent: string | undefined): BrowserItem {
  const { absPath: abspath, isDir, isPackage, onlyOnServer = false } = entry;
  const name = basename(abspath);
  const ext = extensionOf(name);
  const relpath = parent === undefined ? '' : parent + name;
  return {
    displayName: name,
    previewType: isDir || onlyOnServer ? PreviewType.IMAGE : previewTypeOf(ext),
    renderClass: onlyOnServer ? 'ovk-item-etherial' : 'ovk-item-default',
    stats: { isDir, isPackage, basename: name, ext, abspath, relpath, objectpath: abspath },
    hasDiskData: !onlyOnServer,
  };
}

/** The entries of a folder as they are shown: folders, then files, each by name. */
export function buildDirectoryContextView(
  diskItems: readonly DirListing[],
  nav: DiskNavigation,
  serverItems: readonly FolderEntry[] = [],
): BrowserItem[] {
  const { isInWorkspace, workspaceRelPath } = nav;
  const parent = workspaceRelPath === '.' ? '' : `${workspaceRelPath}/`;
  const onDisk = new Set(serverItems.length ? diskItems.map(({ absPath, isDir }) => `${isDir} ${absPath}`) : []);
  const entries = [...diskItems, ...serverItems.filter(({ absPath, isDir }) => !onDisk.has(`${isDir} ${absPath}`))];
  const items = entries.map((entry) => itemOf(entry, isInWorkspace ? parent : undefined)).sort(compareByName);
  return [...items.filter(({ stats }) => stats.isDir), ...items.filter(({ stats }) => !stats.isDir)];
}
