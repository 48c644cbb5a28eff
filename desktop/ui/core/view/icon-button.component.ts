import { Component, effect, inject, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon } from '@ng-icons/core';

/** A small button that shows an icon alone; its name stands in the tooltip too. Whoever names the icon provides it. */
@Component({
  selector: 'button[iconButton]',
  imports: [NgIcon],
  hostDirectives: [
    { directive: MatTooltip, inputs: ['matTooltipPosition', 'matTooltipDisabled', 'matTooltipShowDelay'] },
  ],
  host: {
    class: 'button icon-only transparent',
    type: 'button',
    '[attr.aria-label]': 'iconButton()',
  },
  template: `<ng-icon class="icon {{ iconSize() }}" [name]="icon()" />`,
})
export class IconButtonComponent {
  /** What the button does. */
  readonly iconButton = input.required<string>();
  readonly icon = input.required<string>();
  readonly iconSize = input<'' | 'small' | 'tiny'>('small');
  /** What the tooltip says when the name alone is not enough. */
  readonly hint = input('');

  constructor() {
    const tooltip = inject(MatTooltip);
    effect(() => void (tooltip.message = this.hint() || this.iconButton()));
  }
}
