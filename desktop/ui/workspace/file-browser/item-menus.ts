import type { MenuTemplateItem } from '../../core/index.ts';
import { isParentEntry, type ItemMenuPlace } from '../../widgets/index.ts';
import * as entry from './item-menu-entries.ts';

type Entry = (context: entry.ItemMenuContext) => MenuTemplateItem;
/** The groups of a menu, with a rule between them. A name stands for the entries that other areas put there. */
type Menu = readonly (readonly (Entry | ItemMenuPlace)[])[];

const inWorkspace: Menu = [
  [entry.openEntry, entry.openWithEntry, entry.newWindowEntry, entry.favoriteEntry],
  [entry.newEntry],
  [entry.revealEntry, entry.openInCodeEntry],
  ['preview'],
  [entry.ignoreEntry],
  [entry.trackedFilesEntry],
  [entry.trackEntry, entry.stopTrackingEntry],
  ['sync'],
  ['reconcile', 'diff'],
  ['claims'],
  [entry.copyEntry, entry.copyAsEntry, entry.pasteEntry, entry.renameEntry],
  [entry.trashEntry],
  [entry.reviewStorageEntry, entry.propertiesEntry],
];

const outsideWorkspaces: Menu = [
  [entry.openEntry, entry.openWithEntry, entry.newWindowEntry],
  [entry.createWorkspaceEntry, entry.favoriteEntry],
  [entry.newEntry],
  [entry.revealEntry, entry.openInCodeEntry],
  ['preview'],
  [entry.copyEntry, entry.copyAsEntry, entry.pasteEntry, entry.renameEntry],
  [entry.trashEntry],
  [entry.propertiesEntry],
];

const parentMenu: Menu = [[entry.openEntry, entry.newWindowEntry]];

const emptySpace: Menu = [
  [entry.newWindowEntry],
  [entry.createWorkspaceEntry, entry.favoriteEntry],
  [entry.newEntry],
  [entry.revealEntry, entry.openInCodeEntry],
  [entry.trackedFilesEntry],
  [entry.copyAsEntry, entry.pasteEntry],
  [entry.reviewStorageEntry, entry.propertiesEntry],
];

function build(menu: Menu, context: entry.ItemMenuContext): MenuTemplateItem[] {
  return menu.flatMap((group, place) => [
    ...(place > 0 ? [{ type: 'separator' } as const] : []),
    ...group.flatMap((make) => (typeof make === 'string' ? context.added(make) : make(context))),
  ]);
}

export function itemMenu(context: entry.ItemMenuContext): MenuTemplateItem[] {
  if (isParentEntry(context.item)) return build(parentMenu, context);
  return build(context.isInWorkspace ? inWorkspace : outsideWorkspaces, context);
}

export const emptySpaceMenu = (context: entry.ItemMenuContext): MenuTemplateItem[] => build(emptySpace, context);
