import { afterNextRender, Directive, ElementRef, inject } from '@angular/core';

/** Whether the keys still mean the place around an element, as in a preview that has just opened. */
export function hasFocusAround(element: HTMLElement): boolean {
  const { activeElement } = document;
  return activeElement !== document.body && activeElement !== null && activeElement.contains(element);
}

/** Marks what the keys are for in a viewer: it scrolls, turns or plays at once. */
@Directive({ selector: '[takesFocus]' })
export class TakesFocusDirective {
  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // Nobody went there by keyboard, so that no ring stands around what they came to see.
    const how = { preventScroll: true, focusVisible: false };
    afterNextRender(() => hasFocusAround(element) && element.focus(how));
  }
}
