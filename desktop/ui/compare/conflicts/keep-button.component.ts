import { Component, effect, inject, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';

/** A box to tick for the side of a file that stays; green, as the frame around that side. */
@Component({
  selector: 'button[keep]',
  hostDirectives: [MatTooltip],
  host: {
    type: 'button',
    '[attr.aria-label]': 'file() ? keep() : null',
    '[attr.aria-description]': 'file() || null',
    '[attr.aria-pressed]': 'isKept()',
  },
  template: `<i class="checkbox"></i><ng-content />`,
  styles: `
    :host {
      display: inline-flex;
      gap: var(--space-icon);
      align-items: center;
      justify-content: center;
      height: 100%;
      padding: 0;
      border: 0;
      border-radius: var(--round-small);
      background: none;
      cursor: pointer;
    }
    :host(:focus-visible) {
      outline-offset: -3px;
    }
    :host(:hover) > .checkbox {
      border-color: var(--text-strong);
    }
    :host([aria-pressed='true']) > .checkbox {
      border-color: var(--green);
      background: var(--green);
    }
    :host([aria-pressed='true']) > .checkbox::before {
      border-color: var(--ground);
    }
  `,
})
export class KeepButtonComponent {
  /** Names the side. */
  readonly keep = input.required<string>();
  /** For a box that stands in the row of a file, and has no text of its own. */
  readonly file = input('');
  readonly isKept = input.required<boolean>();

  constructor() {
    const tooltip = inject(MatTooltip);
    effect(() => void (tooltip.message = this.keep()));
  }
}
