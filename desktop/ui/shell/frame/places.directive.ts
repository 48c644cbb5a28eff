import { afterEveryRender, Directive, ElementRef, inject } from '@angular/core';
import { consume } from '../../core/index.ts';
import { placeAfterKey } from '../../widgets/index.ts';

/**
 * Makes a list of places one stop of the Tab key, however long it grows. Up and down lead from place to place, left and
 * right to the small buttons beside it.
 */
@Directive({
  selector: 'ul[orvikPlaces]',
  host: { '(keydown)': 'onKey($event)', '(focusin)': 'mark($event.target)' },
})
export class PlacesDirective {
  private readonly list = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    afterEveryRender(() => this.mark(this.list.querySelector('button[tabindex="0"]')));
  }

  private rows(): HTMLButtonElement[][] {
    return Array.from(this.list.children, (row) => [...row.querySelectorAll('button')]);
  }

  /** The Tab key reaches the button that had the focus last, at first the first place. */
  protected mark(button: EventTarget | null): void {
    const stop = button ?? this.list.querySelector('.place-open');
    for (const each of this.rows().flat()) {
      const tabIndex = each === stop ? 0 : -1;
      if (each.tabIndex !== tabIndex || !each.hasAttribute('tabindex')) each.tabIndex = tabIndex;
    }
  }

  protected onKey(event: KeyboardEvent): void {
    const rows = this.rows();
    const row = rows.findIndex((buttons) => buttons.includes(event.target as HTMLButtonElement));
    const column = rows[row]?.indexOf(event.target as HTMLButtonElement) ?? -1;
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const place = placeAfterKey(event.key, row, rows.length);
    const next = step ? rows[row]?.[column + step] : place !== undefined && rows[place]!.slice(0, column + 1).at(-1);
    if (!next) return;
    consume(event);
    next.focus();
  }
}
