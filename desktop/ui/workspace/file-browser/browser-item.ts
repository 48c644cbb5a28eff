/** How a list of files is laid out. */
export const FileviewType = { LIST_VIEW: 0, GRID_VIEW: 1 } as const;
export type FileviewType = (typeof FileviewType)[keyof typeof FileviewType];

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

/** What the disk knows of an item, as numbers and as texts for people. */
export interface ItemSysStats {
  size: number;
  mtime: number;
  /** Empty for folders. */
  sizeStr: string;
  mtimeStr: string;
}

export const emptyBadge: ItemBadge = { icon: '', iconClass: '', tooltip: '', borderClass: '', isIncluded: false };
export const emptySysStats: ItemSysStats = { size: 0, mtime: 0, sizeStr: '', mtimeStr: '' };
