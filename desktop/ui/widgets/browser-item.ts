import type { PreviewType } from '../core/index.ts';

/** How a list of files is laid out. */
export const FileviewType = { LIST_VIEW: 0, GRID_VIEW: 1 } as const;
export type FileviewType = (typeof FileviewType)[keyof typeof FileviewType];

/** Where an item is. */
export interface ItemStats {
  isDir: boolean;
  /** A folder that the system presents as one file. */
  isPackage: boolean;
  basename: string;
  /** In lower case, without the dot. */
  ext: string;
  abspath: string;
  /** From the workspace's root; empty outside a workspace. */
  relpath: string;
  /** Of the content to show. */
  objectpath: string;
}

/** What the picture of an item says besides its name: folders differ from files in nothing else. */
export const kindOf = ({ isDir, isPackage }: ItemStats): string => (isDir && !isPackage ? 'Folder' : '');

/** What the disk knows of an item, as numbers and as texts for people. */
export interface ItemSysStats {
  size: number;
  mtime: number;
  /** Empty for folders. */
  sizeStr: string;
  mtimeStr: string;
}

/** A small mark on an item: what it says, and how it looks. */
export interface ItemBadge {
  /** Name of the icon; empty for none. */
  icon: string;
  iconClass: string;
  tooltip: string;
  borderClass: string;
  /** Whether the item is tracked while its workspace as a whole is not. */
  isIncluded: boolean;
}

export const emptyBadge: ItemBadge = { icon: '', iconClass: '', tooltip: '', borderClass: '', isIncluded: false };

/**
 * An entry of the file browser. It says what the item is; what changes while the list stands (status, size, time,
 * picture) is looked up for the few items that are drawn.
 */
export interface BrowserItem {
  displayName: string;
  previewType: PreviewType;
  /** How the picture and the texts are drawn: faded for what only the server has. */
  renderClass: 'ovk-item-default' | 'ovk-item-etherial' | '';
  stats: ItemStats;
  hasDiskData: boolean;
}

/** The way up is an entry of the list, but nothing can be done to it. */
export const PARENT_ENTRY = '..';

export const isParentEntry = ({ stats }: BrowserItem): boolean => stats.abspath === PARENT_ENTRY;
