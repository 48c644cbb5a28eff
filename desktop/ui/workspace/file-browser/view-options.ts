import { effect, Injectable, signal } from '@angular/core';
import { FileviewType } from '../../widgets/index.ts';

const GRID_SIZE_KEY = 'filebrowser.opts.itemGrid';
const LAYOUT_KEY = 'filebrowser.opts.gridView';
const HIDDEN_FILES_KEY = 'filebrowser.opts.showHiddenFiles';

const SMALLEST_GRID_ITEM = 150;
const LARGEST_GRID_ITEM = 250;
const USUAL_GRID_ITEM = 200;
export const LIST_ITEM_HEIGHT = 40;

function stored(key: string, missing: number): number {
  const value = Number(localStorage.getItem(key) ?? missing);
  return Number.isInteger(value) ? value : missing;
}

function storedGridSize(): number {
  const size = stored(GRID_SIZE_KEY, USUAL_GRID_ITEM);
  return size >= SMALLEST_GRID_ITEM && size <= LARGEST_GRID_ITEM ? size : USUAL_GRID_ITEM;
}

/** How the user wants to see files. Each window remembers it. */
@Injectable()
export class ViewOptions {
  readonly gridItemHeight = signal(storedGridSize());
  readonly fileViewType = signal<FileviewType>(stored(LAYOUT_KEY, 1) ? FileviewType.GRID_VIEW : FileviewType.LIST_VIEW);
  readonly showHiddenFiles = signal(stored(HIDDEN_FILES_KEY, 0) !== 0);

  constructor() {
    effect(() => {
      localStorage.setItem(GRID_SIZE_KEY, String(this.gridItemHeight()));
      document.documentElement.style.setProperty('--gridItemHeight', `${this.gridItemHeight()}px`);
    });
    effect(() => localStorage.setItem(LAYOUT_KEY, String(this.fileViewType())));
    effect(() => localStorage.setItem(HIDDEN_FILES_KEY, this.showHiddenFiles() ? '1' : '0'));
  }
}
