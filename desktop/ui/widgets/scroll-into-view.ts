import type { CdkVirtualScrollViewport } from '@angular/cdk/scrolling';

/** A list of rows of one height, and the part of it that shows. */
export interface RowWindow {
  rowHeight: number;
  /** How far the list is scrolled. */
  offset: number;
  /** What of the window's height the rows have to themselves. */
  height: number;
}

export function isRowInView(row: number, { rowHeight, offset, height }: RowWindow): boolean {
  const top = row * rowHeight;
  return offset <= top && top <= offset + height;
}

/** Where to scroll so that a row shows, with as little movement as will do. */
export function offsetToShowRow(row: number, window: RowWindow): number {
  const top = row * window.rowHeight;
  if (isRowInView(row, window)) return window.offset;
  return top < window.offset ? top : top - window.height;
}

/** Scrolls a list so that a row shows. */
export function showRow(viewport: CdkVirtualScrollViewport, row: number, rowHeight: number): void {
  const { scrollable } = viewport;
  // Where the list scrolls with what surrounds it, it begins somewhere below the top.
  const start = scrollable === viewport ? 0 : viewport.measureViewportOffset();
  const window = {
    rowHeight,
    offset: scrollable.measureScrollOffset('top') - start,
    height: viewport.getViewportSize() - rowHeight,
  };
  const offset = offsetToShowRow(row, window);
  if (offset !== window.offset) viewport.scrollToOffset(offset + start);
}
