import { tablerCode, tablerFolder } from '@ng-icons/tabler-icons';
import {
  CommandId,
  type MenuTemplateItem,
  openInFinderText,
  parentPath,
  type WorkspaceCommands,
} from '../../core/index.ts';
import { type BrowserItem, isParentEntry, type ItemMenuFacts, type ItemMenuPlace } from '../../widgets/index.ts';
import type { ItemClipboard } from './item-clipboard.ts';
import type { ItemCommands } from './item-commands.ts';
import { copyAsSubmenu, ignoreSubmenu } from './item-menu-submenus.ts';
import { keyHint } from './key-hints.ts';

/** What a menu of the file browser is about, and what had to be found out before it can open. */
export interface ItemMenuContext extends ItemMenuFacts {
  /** Everything that keys would act on; a filter may hide some of it. */
  keyTargets: readonly string[];
  /** The folder that is shown. */
  folder: string;
  isTracked(item: BrowserItem): boolean;
  hasCodeEditor: boolean;
  /** What the programs that are opened look like, once it is known. */
  programIcons: { fileManager?: string | undefined; codeEditor?: string | undefined };
  canPaste: boolean;
  platform: string;
  commands: ItemCommands;
  inWorkspace: WorkspaceCommands;
  clipboard: ItemClipboard;
  copyText(lines: readonly string[]): void;
  createWorkspace(folder: string): void;
  createItem(folder: string, isDir: boolean): void;
  rename(item: BrowserItem): void;
  reviewStorage(): void;
  /** What other areas offer. */
  added(place: ItemMenuPlace): MenuTemplateItem[];
}

type Entry = (context: ItemMenuContext) => MenuTemplateItem;

const isFile = ({ stats }: BrowserItem): boolean => !stats.isDir || stats.isPackage;
const openKey = () => keyHint('Command+Down', 'Enter');

/** A folder that only the server has is no place to go. */
export const openEntry: Entry = ({ item, targets, commands }) => ({
  label: 'Open',
  hint: openKey(),
  visible: targets.length === 1 && (isFile(item) || item.hasDiskData || isParentEntry(item)),
  click: () => commands.open(item),
});

/** Linux has no common way to let people choose an application. */
export const openWithEntry: Entry = ({ item, targets, platform, commands }) => ({
  label: 'Open With...',
  visible: isFile(item) && item.hasDiskData && targets.length === 1 && platform !== 'linux',
  enabled: item.stats.ext !== 'exe',
  click: () => commands.openWith(item),
});

export const newWindowEntry: Entry = ({ item, targets, commands }) => ({
  label: 'Open in New Window',
  visible: item.stats.isDir && targets.length === 1,
  click: () => commands.openInNewWindow(item),
});

export const createWorkspaceEntry: Entry = ({ item, targets, createWorkspace }) => ({
  label: 'Create Workspace...',
  visible: item.stats.isDir && targets.length === 1,
  click: () => createWorkspace(item.stats.abspath),
});

export const favoriteEntry: Entry = ({ item, targets, commands }) => {
  const folders = targets.filter(({ stats, hasDiskData }) => stats.isDir && hasDiskData);
  return {
    label:
      folders.length > 1 ? `Add ${folders.length} folders as favorites` : `Add "${item.displayName}" as a favorite`,
    visible: item.stats.isDir && item.hasDiskData,
    click: () => commands.addToFavorite(folders),
  };
};

export const newEntry: Entry = ({ item, targets, createItem }) => {
  const target = item.stats.isDir ? item.stats.abspath : parentPath(item.stats.abspath);
  return {
    label: 'New',
    visible: targets.length === 1,
    submenu: [
      { label: 'File', click: () => createItem(target, false) },
      { label: 'Folder', click: () => createItem(target, true) },
    ],
  };
};

export const revealEntry: Entry = ({ item, programIcons, commands }) => ({
  label: openInFinderText(),
  icon: programIcons.fileManager ?? tablerFolder,
  visible: item.hasDiskData,
  click: () => commands.reveal(item),
});

/** The editor is looked for where it has its usual place, which Linux doesn't have. */
export const openInCodeEntry: Entry = ({ item, targets, platform, hasCodeEditor, programIcons, commands }) => ({
  label: 'Open in Code',
  icon: programIcons.codeEditor ?? tablerCode,
  visible: item.hasDiskData && platform !== 'linux',
  enabled: hasCodeEditor,
  click: () => commands.openInCode(targets.filter(({ hasDiskData }) => hasDiskData).map(({ stats }) => stats.abspath)),
});

export const ignoreEntry: Entry = (context) => ({
  label: 'Ignore',
  visible: context.isInWorkspace,
  submenu: ignoreSubmenu(context),
});

export const trackedFilesEntry: Entry = ({ item, isInWorkspace, isIgnored, inWorkspace }) => ({
  label: 'Show All Tracked Files',
  visible: isInWorkspace,
  enabled: !isIgnored(item),
  click: () => inWorkspace.run(CommandId.WorkspaceIncludeTreeView),
});

/** "Track file..." or "Track 3 items..." */
const trackingLabel = (verb: string, { item, targets }: ItemMenuContext): string => {
  const noun = item.stats.isDir ? 'directory' : 'file';
  return `${verb} ${targets.length > 1 ? `${targets.length} items` : noun}...`;
};
const relpaths = ({ targets }: ItemMenuContext) => ({ paths: targets.map(({ stats }) => stats.relpath) });

export const trackEntry: Entry = (context) => ({
  label: trackingLabel('Track', context),
  visible: context.isInWorkspace,
  enabled: context.targets.some((target) => !context.isIgnored(target) && !context.isTracked(target)),
  click: () => context.inWorkspace.run(CommandId.WorkspaceIncludeFiles, relpaths(context)),
});

export const stopTrackingEntry: Entry = (context) => ({
  label: trackingLabel('Stop tracking', context),
  visible: context.isInWorkspace,
  enabled: context.targets.some((target) => !context.isIgnored(target) && context.isTracked(target)),
  click: () => context.inWorkspace.run(CommandId.WorkspaceExcludeFiles, relpaths(context)),
});

export const copyEntry: Entry = ({ item, keyTargets, clipboard }) => ({
  label: keyTargets.length > 1 ? `Copy ${keyTargets.length} Items` : 'Copy Item',
  hint: keyHint('Ctrl+C'),
  enabled: item.hasDiskData,
  click: () => clipboard.copyItemToClipboard(keyTargets),
});

export const copyAsEntry: Entry = (context) => ({ label: 'Copy as', submenu: copyAsSubmenu(context) });

export const pasteEntry: Entry = ({ item, targets, folder, canPaste, clipboard }) => ({
  label: 'Paste Item',
  hint: keyHint('Ctrl+V'),
  visible: targets.length === 1,
  enabled: canPaste,
  click: () => clipboard.pasteItemFromClipboard(item.stats.isDir ? item.stats.abspath : folder),
});

export const renameEntry: Entry = ({ item, targets, rename }) => ({
  label: 'Rename Item',
  hint: keyHint('Enter', 'F2'),
  visible: targets.length === 1,
  enabled: item.hasDiskData,
  click: () => rename(item),
});

export const trashEntry: Entry = ({ item, keyTargets, platform, commands }) => {
  const items = keyTargets.length > 1 ? `${keyTargets.length} Items` : '';
  return {
    label: platform === 'darwin' ? `Move ${items && `${items} `}to Trash` : `Delete ${items || 'Item'}`,
    hint: keyHint('Command+Backspace', 'Delete'),
    visible: item.hasDiskData,
    click: () => commands.moveItemToTrash(keyTargets),
  };
};

export const reviewStorageEntry: Entry = ({ isInWorkspace, reviewStorage }) => ({
  label: 'Review Storage…',
  visible: isInWorkspace,
  click: reviewStorage,
});

export const propertiesEntry: Entry = ({ item, targets, commands }) => ({
  label: 'Properties',
  hint: keyHint('Ctrl+I'),
  visible: targets.length === 1,
  enabled: item.hasDiskData,
  click: () => commands.openFileInfoForPath(item.stats.abspath),
});
