import { ThumbnailQueue } from '../../thumbnails/index.ts';
import { BrowserKeys } from './browser-keys.ts';
import { BrowserList } from './browser-list.ts';
import { BrowserLocation } from './browser-location.ts';
import { DirectoryListing } from './directory-listing.ts';
import { ItemClipboard } from './item-clipboard.ts';
import { ItemCommands } from './item-commands.ts';
import { ItemContextMenu } from './item-context-menu.ts';
import { ItemDrag } from './item-drag.ts';
import { ItemDrop } from './item-drop.ts';
import { ItemFacts } from './item-facts.ts';
import { ItemLayout } from './item-layout.ts';
import { ItemMove } from './item-move.ts';
import { ItemPictures } from './item-pictures.ts';
import { ItemRename } from './item-rename.ts';
import { ItemSelection } from './item-selection.ts';
import { ItemSources } from './item-sources.ts';
import { ItemStatus } from './item-status.ts';
import { NewItem } from './new-item.ts';
import { ViewOptions } from './view-options.ts';

/** What one file browser is made of; each browser has its own. */
export const fileBrowserParts = [
  BrowserLocation,
  ViewOptions,
  ItemStatus,
  ItemSources,
  BrowserList,
  ItemLayout,
  ItemFacts,
  ThumbnailQueue,
  ItemPictures,
  ItemSelection,
  DirectoryListing,
  ItemCommands,
  ItemMove,
  ItemClipboard,
  ItemRename,
  NewItem,
  ItemContextMenu,
  ItemDrag,
  ItemDrop,
  BrowserKeys,
];
