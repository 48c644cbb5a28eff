import { InjectionToken, type Provider, type Signal, type Type } from '@angular/core';
import type { Observable } from 'rxjs';
import type { DirListing, DiskNavigation } from '../../core/index.ts';
import type { BrowserItem, ItemBadge } from '../browser-item.ts';

/** An entry of the disk, or one that only the server of the workspace has. */
export interface FolderEntry extends DirListing {
  onlyOnServer?: boolean;
}

/** What stands behind the name of an item, such as its revision. */
export interface ItemSuffix {
  text: string;
  tooltip: string;
  /** Its class. */
  look: string;
}

/** A toggle of the toolbar that lists certain files of the whole workspace. */
export interface FileFilter {
  /** Of its button. */
  id: string;
  icon: string;
  label: string;
  /** Takes the place of the label when there are no such files. */
  noneLabel: string;
  /** Says why the list is empty. */
  emptyText: string;
  on: Signal<boolean>;
  set(on: boolean): void;
  /** From the root of the workspace. */
  filesOf(workdir: string): readonly string[];
}

/**
 * What another area knows of the files of a workspace. The browser asks while it draws, so signals that are read for an
 * answer draw it anew, and it asks for marks of the items in view only.
 */
export interface FileBrowserSource {
  /** Hears where the browser stands; `wholeWorkspace` when nothing that is known of the workspace may be old. */
  enter?(nav: DiskNavigation, wholeWorkspace: boolean): void;
  /** Hears which items came into view. */
  show?(nav: DiskNavigation, items: readonly BrowserItem[]): void;
  /** The workspaces on whose disk something has been changed. */
  diskChanged$?: Observable<string>;

  /** What it knows to be in a folder, on the disk or not. */
  entriesOf?(nav: DiskNavigation): readonly FolderEntry[];
  /** Whether there are marks and filters for a workspace at the moment. */
  isActive?(workdir: string): boolean;
  /** The name of each mark that an item can have. */
  markNames?: readonly string[];
  /** One for each name; an empty badge where there is nothing to say. */
  marksOf?(workdir: string, relpath: string): readonly ItemBadge[];
  suffixOf?(workdir: string, relpath: string): ItemSuffix | undefined;
  filters?: readonly FileFilter[];
}

export const FILE_BROWSER_SOURCES = new InjectionToken<readonly FileBrowserSource[]>('FILE_BROWSER_SOURCES');

export function provideFileBrowserSource(source: Type<FileBrowserSource>): Provider {
  return { provide: FILE_BROWSER_SOURCES, useExisting: source, multi: true };
}
