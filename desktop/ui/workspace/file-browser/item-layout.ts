import type { CdkVirtualScrollViewport } from '@angular/cdk/scrolling';
import { computed, inject, Injectable, signal } from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import { of, startWith, switchMap } from 'rxjs';
import { FileviewType, inRows, isRowInView, keepPlace, offsetToShowRow, type RowWindow } from '../../widgets/index.ts';
import { BrowserList } from './browser-list.ts';
import { LIST_ITEM_HEIGHT, ViewOptions } from './view-options.ts';

/** How many rows stay free beside an item that is scrolled into view. */
const LIST_MARGIN = 2;
const GRID_MARGIN = 1;
const noRows = { start: 0, end: 0 };

/** How the items stand in rows, and which of them are in view. */
@Injectable()
export class ItemLayout {
  private readonly options = inject(ViewOptions);
  private readonly list = inject(BrowserList);

  readonly hostRefWidth = signal(0);
  readonly virtualScroll = signal<CdkVirtualScrollViewport | undefined>(undefined);
  /** A grid needs to know its width. */
  readonly isGrid = computed(() => this.options.fileViewType() === FileviewType.GRID_VIEW && this.hostRefWidth() > 0);
  readonly itemsPerRow = computed(() =>
    this.isGrid() ? Math.max(1, Math.floor(this.hostRefWidth() / this.options.gridItemHeight())) : 1,
  );
  readonly rowHeight = computed(() => (this.isGrid() ? this.options.gridItemHeight() : LIST_ITEM_HEIGHT));
  readonly gridRows = computed(() => inRows(this.list.items(), this.itemsPerRow()));

  private readonly drawnRows = toSignal(
    toObservable(this.virtualScroll).pipe(
      switchMap((viewport) => viewport?.renderedRangeStream.pipe(startWith(viewport.getRenderedRange())) ?? of(noRows)),
    ),
    { initialValue: noRows },
  );
  /** The items that the page holds at the moment, in view or just beside it. */
  readonly drawnItems = computed(() => {
    const { start, end } = this.drawnRows();
    return this.list.items().slice(start * this.itemsPerRow(), end * this.itemsPerRow());
  });

  constructor() {
    keepPlace(() => ({ rowHeight: this.rowHeight(), perRow: this.itemsPerRow() }), this.virtualScroll);
  }

  isInView(abspath: string): boolean {
    const [row, window] = [this.rowOf(abspath), this.window()];
    return row >= 0 && window !== undefined && isRowInView(row, window);
  }

  scrollIntoView(abspath: string): void {
    const [row, window] = [this.rowOf(abspath), this.window()];
    if (row < 0 || !window) return;
    const offset = offsetToShowRow(row, window);
    if (offset !== window.offset) this.virtualScroll()?.scrollToOffset(offset);
  }

  scrollToStart(): void {
    this.virtualScroll()?.scrollToOffset(0);
  }

  private rowOf(abspath: string): number {
    return Math.floor(this.list.indexOf(abspath) / this.itemsPerRow());
  }

  private window(): RowWindow | undefined {
    const viewport = this.virtualScroll();
    if (!viewport) return undefined;
    const rowHeight = this.rowHeight();
    const margin = rowHeight * (this.isGrid() ? GRID_MARGIN : LIST_MARGIN);
    const height = Math.max(0, viewport.getViewportSize() - margin);
    return { rowHeight, offset: viewport.measureScrollOffset(), height };
  }
}
