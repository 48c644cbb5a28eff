import type { CdkVirtualScrollViewport } from '@angular/cdk/scrolling';
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { keepPlace } from './keep-place.ts';

it('keeps the same item at the top, through however many sizes, until somebody scrolls', () => {
  const list = { offset: 1000 };
  const viewport = {
    measureScrollOffset: () => list.offset,
    scrollToOffset: (offset: number) => void (list.offset = offset),
  } as unknown as CdkVirtualScrollViewport;
  const shape = signal({ rowHeight: 200, perRow: 3 });
  TestBed.runInInjectionContext(() => keepPlace(shape, () => viewport));
  TestBed.tick();
  const resize = (rowHeight: number, perRow: number): number => {
    shape.set({ rowHeight, perRow });
    TestBed.tick();
    return list.offset;
  };
  // Item 15 is the first one in view.
  expect([resize(150, 4), resize(100, 7), resize(200, 3)]).toEqual([450, 200, 1000]);
  list.offset = 400;
  expect(resize(100, 6)).toBe(100);
});
