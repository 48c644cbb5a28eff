import { DestroyRef, effect, inject, Injectable, signal } from '@angular/core';
import { FileviewType } from '../../widgets/index.ts';

const GRID_SIZE_KEY = 'versionbrowser.opts.itemGrid';
const FILTER_KEY = 'versionbrowser.opts.filterChangedItems';
const LAYOUT_KEY = 'versionbrowser.opts.gridView';
const USUAL_GRID_ITEM = 200;

/** Undefined when nothing is stored, or nothing that begins with a number. */
function storedNumber(key: string): number | undefined {
  const value = Number.parseInt(localStorage.getItem(key) ?? '', 10);
  return Number.isNaN(value) ? undefined : value;
}

const isStoredOn = (key: string, missing: boolean): boolean =>
  localStorage.getItem(key) ? Boolean(storedNumber(key)) : missing;

/** How people want to see the files of a version. Each window remembers it. */
@Injectable()
export class VersionViewOptions {
  readonly gridItemHeight = signal(storedNumber(GRID_SIZE_KEY) ?? USUAL_GRID_ITEM);
  readonly fileViewType = signal<FileviewType>(
    isStoredOn(LAYOUT_KEY, true) ? FileviewType.GRID_VIEW : FileviewType.LIST_VIEW,
  );
  readonly filterChangedItems = signal(isStoredOn(FILTER_KEY, false));

  constructor() {
    effect(() => localStorage.setItem(GRID_SIZE_KEY, String(this.gridItemHeight())));
    effect(() => localStorage.setItem(LAYOUT_KEY, String(this.fileViewType())));
    // A look at the changes of one version says nothing about the next one, until the view is left that way.
    inject(DestroyRef).onDestroy(() => localStorage.setItem(FILTER_KEY, this.filterChangedItems() ? '1' : '0'));
  }
}
