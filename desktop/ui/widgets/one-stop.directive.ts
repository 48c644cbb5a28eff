import { afterEveryRender, Directive, ElementRef, inject, input } from '@angular/core';
import { consume } from '../core/index.ts';
import { placeAfterKey } from './grid-steps.ts';

const buttons = 'button:not(:disabled), [role="button"]';

/**
 * Makes a group of buttons one stop of the Tab key, however many there are. Left and right lead from one to the next; up
 * and down from row to row where the group is a list.
 */
@Directive({
  selector: '[orvikOneStop]',
  host: { '(keydown)': 'onKey($event)', '(focusin)': 'mark($event.target)' },
})
export class OneStopDirective {
  /** Selects where the Tab key arrives at first; the first button when empty. */
  readonly orvikOneStop = input('');
  private readonly group = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** The button that had the focus last. */
  private last: EventTarget | null = null;

  constructor() {
    afterEveryRender(() => this.mark(this.last));
  }

  private rows(): HTMLElement[][] {
    const rows = this.group.matches('ul') ? [...this.group.children] : [this.group];
    return rows.map((row) => [...row.querySelectorAll<HTMLElement>(buttons)]);
  }

  protected mark(last: EventTarget | null): void {
    this.last = last;
    const all = this.rows().flat();
    const first = all.find((each) => each.matches(this.orvikOneStop() || '*')) ?? all[0];
    const stop = all.find((each) => each === last) ?? first;
    for (const each of all) {
      const tabIndex = each === stop ? 0 : -1;
      if (each.tabIndex !== tabIndex || !each.hasAttribute('tabindex')) each.tabIndex = tabIndex;
    }
  }

  protected onKey(event: KeyboardEvent): void {
    const rows = this.rows();
    const row = rows.findIndex((each) => each.includes(event.target as HTMLElement));
    const column = rows[row]?.indexOf(event.target as HTMLElement) ?? -1;
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const place = placeAfterKey(event.key, row, rows.length);
    const next = step ? rows[row]?.[column + step] : place !== undefined && rows[place]!.slice(0, column + 1).at(-1);
    if (!next) return;
    consume(event);
    next.focus();
  }
}
