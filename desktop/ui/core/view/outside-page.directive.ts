import { computed, Directive, effect, inject, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { manifest } from '../../../app/shared/manifest.ts';
import { OWN_TEXTS } from '../help/own-texts.ts';

export const NO_ADDRESS = 'This build of Orvik has no address for this page.';

/**
 * Marks what leads to a page on the web: dimmed, with the reason, where the build has no address for that page, and the
 * program no text of its own.
 */
@Directive({
  selector: '[outsidePage]',
  hostDirectives: [MatTooltip],
  host: { '[attr.aria-disabled]': 'isMissing() || null' },
})
export class OutsidePageDirective {
  readonly outsidePage = input.required<keyof typeof manifest.links>();
  protected readonly isMissing = computed(
    () => !manifest.links[this.outsidePage()] && !(this.outsidePage() in OWN_TEXTS),
  );

  constructor() {
    const tooltip = inject(MatTooltip);
    effect(() => void (tooltip.message = this.isMissing() ? NO_ADDRESS : ''));
  }
}
