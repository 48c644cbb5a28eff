import {
  type CdkVirtualScrollViewport,
  VIRTUAL_SCROLL_STRATEGY,
  type VirtualScrollStrategy,
} from '@angular/cdk/scrolling';
import { Directive, effect, forwardRef, input } from '@angular/core';
import { NEVER } from 'rxjs';

/** How far beyond the visible part rows are drawn, in pixels. */
const BUFFER = 1200;
/** Rows come and go together, so that not every step of the wheel draws one. */
const TOGETHER = 8;

/** Lets the rows of a long list differ in height, where that is known before they are drawn. */
@Directive({
  selector: 'cdk-virtual-scroll-viewport[rowTops]',
  providers: [{ provide: VIRTUAL_SCROLL_STRATEGY, useExisting: forwardRef(() => RowTopsDirective) }],
})
export class RowTopsDirective implements VirtualScrollStrategy {
  /** Where each row begins, and the last one ends. */
  readonly rowTops = input.required<readonly number[]>();
  readonly scrolledIndexChange = NEVER;
  private viewport: CdkVirtualScrollViewport | undefined;

  constructor() {
    effect(() => this.drawRows());
  }

  attach(viewport: CdkVirtualScrollViewport): void {
    this.viewport = viewport;
    this.drawRows();
  }

  detach(): void {
    this.viewport = undefined;
  }

  onContentScrolled(): void {
    this.drawRows();
  }

  onDataLengthChanged(): void {
    this.drawRows();
  }

  onContentRendered(): void {}
  onRenderedOffsetChanged(): void {}

  scrollToIndex(index: number, behavior: ScrollBehavior): void {
    this.viewport?.scrollToOffset(this.rowTops()[index] ?? 0, behavior);
  }

  private drawRows(): void {
    const tops = this.rowTops();
    const { viewport } = this;
    if (!viewport) return;
    const offset = viewport.measureScrollOffset();
    const last = tops.length - 1;
    const rowAt = (place: number): number => {
      const next = tops.findIndex((top) => top > place);
      return next < 0 ? last : Math.max(next - 1, 0);
    };
    const start = Math.floor(rowAt(offset - BUFFER) / TOGETHER) * TOGETHER;
    const end = Math.ceil((rowAt(offset + viewport.getViewportSize() + BUFFER) + 1) / TOGETHER) * TOGETHER;
    viewport.setTotalContentSize(tops[last]!);
    viewport.setRenderedRange({ start, end: Math.min(end, last) });
    viewport.setRenderedContentOffset(tops[start]!);
  }
}
