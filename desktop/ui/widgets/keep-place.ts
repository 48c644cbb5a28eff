import type { CdkVirtualScrollViewport } from '@angular/cdk/scrolling';
import { afterNextRender, effect, inject, Injector, untracked } from '@angular/core';

export interface RowShape {
  rowHeight: number;
  perRow: number;
}

/** Keeps a list at its place while its rows change: to larger pictures, to a wider window, or from pictures to lines. */
export function keepPlace(shape: () => RowShape, viewport: () => CdkVirtualScrollViewport | undefined): void {
  const injector = inject(Injector);
  let before: RowShape | undefined;
  /** Where the last change has put the list. As long as nobody scrolls, it is still about the same item. */
  let kept = { offset: 0, item: 0 };
  effect(() => {
    const { rowHeight, perRow } = shape();
    const last = before ?? { rowHeight, perRow };
    before = { rowHeight, perRow };
    const old = untracked(viewport);
    const offset = old?.measureScrollOffset() ?? 0;
    if (!offset) return;
    const item = offset === kept.offset ? kept.item : Math.round(offset / last.rowHeight) * last.perRow;
    const scroll = (): void => {
      const shown = viewport();
      shown?.scrollToOffset(Math.floor(item / perRow) * rowHeight);
      kept = { offset: shown?.measureScrollOffset() ?? 0, item };
    };
    // Another layout has a list of its own, which has to find out first how long it is.
    afterNextRender(() => (viewport() === old ? scroll() : void setTimeout(scroll)), { injector });
  });
}
