import { basename, type DiskNavigation, extensionOf, PreviewType, previewTypeOf } from '../../core/index.ts';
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

/** Folders come first, then files, each by name. */
const compareInFolder = (a: BrowserItem, b: BrowserItem): number =>
  Number(b.stats.isDir) - Number(a.stats.isDir) || compareByName(a, b);

/** The entries of a folder as they are shown. */
export function buildDirectoryContextView(entries: readonly FolderEntry[], nav: DiskNavigation): BrowserItem[] {
  const { isInWorkspace, workspaceRelPath } = nav;
  const parent = workspaceRelPath === '.' ? '' : `${workspaceRelPath}/`;
  const items = entries.map((entry) => itemOf(entry, isInWorkspace ? parent : undefined)).sort(compareByName);
  return [...items.filter(({ stats }) => stats.isDir), ...items.filter(({ stats }) => !stats.isDir)];
}

/** The place of an item among others that are in order. */
function placeAmong(items: readonly BrowserItem[], item: BrowserItem): number {
  let [from, to] = [0, items.length];
  while (from < to) {
    const middle = (from + to) >>> 1;
    if (compareInFolder(items[middle]!, item) < 0) from = middle + 1;
    else to = middle;
  }
  return from;
}

/** Puts what only the server has among the items of the disk. These can be many, so they are not sorted again. */
export function addServerItems(
  onDisk: readonly BrowserItem[],
  fromServer: readonly BrowserItem[],
): readonly BrowserItem[] {
  const pieces: (readonly BrowserItem[])[] = [];
  let taken = 0;
  for (const item of fromServer) {
    const place = placeAmong(onDisk, item);
    pieces.push(onDisk.slice(taken, place), [item]);
    taken = place;
  }
  return pieces.length ? [...pieces, onDisk.slice(taken)].flat() : onDisk;
}
