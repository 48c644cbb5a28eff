import { CdkVirtualScrollViewport } from '@angular/cdk/scrolling';
import { DestroyRef, Directive, inject } from '@angular/core';
import { ItemLayout } from './item-layout.ts';

/** Tells the layout which list of rows is on the page. */
@Directive({ selector: 'cdk-virtual-scroll-viewport[itemViewport]' })
export class ItemViewportDirective {
  constructor() {
    const viewport = inject(CdkVirtualScrollViewport);
    const { virtualScroll } = inject(ItemLayout);
    virtualScroll.set(viewport);
    inject(DestroyRef).onDestroy(() => virtualScroll.update((shown) => (shown === viewport ? undefined : shown)));
  }
}
