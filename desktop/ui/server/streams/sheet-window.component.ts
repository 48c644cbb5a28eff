import { Component, DestroyRef, effect, ElementRef, inject, input, viewChild } from '@angular/core';
import { centreOn, clampPan, type SheetPlace, type Size, stepInto, zoomAt } from './sheet-place.ts';

const INTERACTIVE = 'a, button, input, select, textarea, [role="button"]';
const ZOOM_BY_WHEEL = 0.01;

/**
 * A window onto a sheet that may be larger: dragged with the mouse, moved by the wheel, zoomed with Ctrl and the wheel.
 * Moving writes straight to the page, so that nothing is drawn anew on the way.
 */
@Component({
  selector: 'sheet-window',
  host: {
    '(wheel)': 'onWheel($event)',
    '(mousedown)': 'onPanStart($event)',
    '(scroll)': 'takeScroll()',
    '(focusin)': 'showFocused($event)',
  },
  template: `
    <div #sheet class="sheet" [style.width.px]="size().width" [style.height.px]="size().height"><ng-content /></div>
  `,
  styles: `
    :host {
      position: relative;
      display: block;
      overflow: hidden;
      cursor: grab;
    }
    :host(.panning) {
      cursor: grabbing;
    }
    .sheet {
      position: absolute;
      transform-origin: 0 0;
    }
    :host(.panning) > .sheet {
      will-change: transform;
    }
  `,
})
export class SheetWindowComponent {
  /** Of the sheet. */
  readonly size = input.required<Size>();
  private readonly window = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly sheet = viewChild.required<ElementRef<HTMLElement>>('sheet');
  private place: SheetPlace = { x: 0, y: 0, zoom: 1 };
  private shownSize: Size = { width: 0, height: 0 };
  private panning = new AbortController();

  constructor() {
    const observer = new ResizeObserver(() => this.keepMiddle());
    observer.observe(this.window);
    inject(DestroyRef).onDestroy(() => {
      observer.disconnect();
      this.panning.abort();
    });
    effect(() => {
      this.size();
      this.move({});
    });
  }

  centre(point: { x: number; y: number }): void {
    this.shownSize = this.windowSize();
    this.move(centreOn(point, this.windowSize()));
  }

  protected onWheel(event: WheelEvent): void {
    event.preventDefault();
    if (!event.ctrlKey) return this.moveBy(-event.deltaX, -event.deltaY);
    const { left, top } = this.window.getBoundingClientRect();
    const at = { x: event.clientX - left, y: event.clientY - top };
    this.move(zoomAt(this.place, at, Math.exp(-ZOOM_BY_WHEEL * event.deltaY)));
  }

  protected onPanStart(event: MouseEvent): void {
    const isMiddle = event.button === 1;
    const isOnPaper = event.button === 0 && !(event.target as Element).closest(INTERACTIVE);
    if (!isMiddle && !isOnPaper) return;
    event.preventDefault();
    this.panning.abort();
    this.panning = new AbortController();
    const { signal } = this.panning;
    this.window.classList.add('panning');
    signal.addEventListener('abort', () => this.window.classList.remove('panning'));
    let last = event;
    const follow = (moved: MouseEvent): void => {
      this.moveBy(moved.clientX - last.clientX, moved.clientY - last.clientY);
      last = moved;
    };
    addEventListener('mousemove', follow, { signal });
    addEventListener('mouseup', () => this.panning.abort(), { signal });
  }

  /** Whoever walks through the sheet by keyboard sees where they are. */
  protected showFocused({ target }: Event): void {
    const element = target as Element;
    if (!element.matches(':focus-visible')) return;
    const [at, view] = [element.getBoundingClientRect(), this.window.getBoundingClientRect()];
    this.moveBy(
      stepInto([at.left, at.right], [view.left, view.right]),
      stepInto([at.top, at.bottom], [view.top, view.bottom]),
    );
  }

  /** The browser scrolls to some of what it wants to show; that counts as moving the sheet. */
  protected takeScroll(): void {
    const { scrollLeft, scrollTop } = this.window;
    if (!scrollLeft && !scrollTop) return;
    this.window.scrollTo(0, 0);
    this.moveBy(-scrollLeft, -scrollTop);
  }

  /** What was in the middle of the window stays there when the window grows or shrinks. */
  private keepMiddle(): void {
    const { width, height } = this.shownSize;
    this.shownSize = this.windowSize();
    this.moveBy((this.shownSize.width - width) / 2, (this.shownSize.height - height) / 2);
  }

  private moveBy(x: number, y: number): void {
    this.move({ x: this.place.x + x, y: this.place.y + y });
  }

  private move(to: Partial<SheetPlace>): void {
    this.place = clampPan({ ...this.place, ...to }, this.windowSize(), this.size());
    const { x, y, zoom } = this.place;
    this.sheet().nativeElement.style.transform = `translate(${x}px, ${y}px) scale(${zoom})`;
  }

  private windowSize(): Size {
    return { width: this.window.clientWidth, height: this.window.clientHeight };
  }
}
