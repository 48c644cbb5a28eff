import type { VersionComparison, VersionItemModel } from '../../backend/index.ts';
import { compareTexts, dateTimeFormatter, formatBytes, PreviewType, previewTypeOf } from '../../core/index.ts';
import {
  changeBadge,
  type ChangeKind,
  emptyBadge,
  type ItemBadge,
  type ItemStats,
  type ItemSysStats,
} from '../../widgets/index.ts';

/** An entry in the list of a version's files. */
export interface VersionViewItem {
  displayName: string;
  previewType: PreviewType;
  status: ItemBadge;
  stats: ItemStats;
  sysStats: ItemSysStats;
}

export type StatusKind = Exclude<ChangeKind, 'ignored'>;

/** What became of each path since the version before. Of several answers for one path the last one counts. */
export function buildStatusKindByPath(comparison: VersionComparison | null): ReadonlyMap<string, StatusKind> {
  const kinds = new Map<string, StatusKind>();
  if (!comparison) return kinds;
  for (const { path } of comparison.added) kinds.set(path, 'added');
  for (const { path } of comparison.modified) kinds.set(path, 'modified');
  for (const { path } of comparison.removed) kinds.set(path, 'deleted');
  for (const { to } of comparison.renamed) kinds.set(to.path, 'renamed');
  return kinds;
}

const folderOf = (path: string): string => path.slice(0, Math.max(0, path.lastIndexOf('/')));

/** The items of a version by the folder that they lie in. */
export function groupByFolder(items: readonly VersionItemModel[]): ReadonlyMap<string, readonly VersionItemModel[]> {
  return Map.groupBy(items, ({ path }) => folderOf(path));
}

function itemOf(item: VersionItemModel, displayName: string, status = emptyBadge): VersionViewItem {
  const { size, mtime } = item.stats;
  return {
    displayName,
    previewType: item.isDir ? PreviewType.IMAGE : previewTypeOf(item.extWithoutDot),
    status,
    stats: {
      isDir: item.isDir,
      isPackage: false,
      basename: item.basename,
      ext: item.extWithoutDot,
      abspath: item.absWdPath,
      relpath: item.path,
      objectpath: item.absRealPath,
    },
    // Only what is drawn is put into words: that takes longer than all the rest.
    sysStats: {
      size,
      mtime,
      get sizeStr() {
        return item.isDir ? '' : formatBytes(size);
      },
      get mtimeStr() {
        return mtime ? dateTimeFormatter.format(mtime) : '';
      },
    },
  };
}

const up = '..';
export const parentEntry: VersionViewItem = {
  displayName: up,
  previewType: PreviewType.IMAGE,
  status: emptyBadge,
  stats: { isDir: true, isPackage: false, basename: up, ext: '', abspath: up, relpath: up, objectpath: up },
  sysStats: { size: 0, mtime: 0, sizeStr: '', mtimeStr: '' },
};

/** One folder of the version: the way up, then folders, then files. */
export function buildUnfilteredFileView(
  folder: string,
  children: readonly VersionItemModel[],
  kinds: ReadonlyMap<string, StatusKind>,
): VersionViewItem[] {
  const items = children
    .toSorted((a, b) => Number(b.isDir) - Number(a.isDir) || compareTexts(a.basename, b.basename))
    .map((item) => {
      const kind = kinds.get(item.path);
      return itemOf(item, item.basename, kind && changeBadge(kind));
    });
  return folder ? [parentEntry, ...items] : items;
}

/** Every file that the version changed, wherever it lies. */
export function buildFilteredFileView(comparison: VersionComparison | null): VersionViewItem[] {
  if (!comparison) return [];
  const changed = (items: readonly VersionItemModel[], kind: StatusKind): VersionViewItem[] =>
    items
      .filter(({ isDir }) => !isDir)
      .map((item) => itemOf(item, item.path, changeBadge(kind, `Item was ${kind} in this version.`)));
  const renamed = comparison.renamed
    .filter(({ to }) => !to.isDir)
    .map(({ from, to }) =>
      itemOf(to, to.path, changeBadge('renamed', `Item was renamed from ${from.path} in this version.`)),
    );
  return [
    ...changed(comparison.added, 'added'),
    ...changed(comparison.modified, 'modified'),
    ...changed(comparison.removed, 'deleted'),
    ...renamed,
  ];
}

export const hasChangedItems = (comparison: VersionComparison | null): boolean =>
  comparison !== null &&
  [comparison.added, comparison.modified, comparison.removed, comparison.renamed].some((list) => list.length > 0);
