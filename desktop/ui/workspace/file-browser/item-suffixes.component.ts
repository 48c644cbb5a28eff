import { Component, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import type { ItemSuffix } from '../../widgets/index.ts';

/** What other areas say behind the name of an item. */
@Component({
  selector: 'orvik-item-suffixes',
  imports: [MatTooltip],
  template: `
    @for (suffix of suffixes(); track $index) {
      <span class="sensitive-data {{ suffix.look }}" [matTooltip]="suffix.tooltip">{{ suffix.text }}</span>
    }
  `,
  styles: `
    :host {
      display: flex;
      justify-content: center;
      gap: var(--space-icon);
      font-size: var(--type-small);
      line-height: var(--line-small);
    }
    :host:empty {
      display: none;
    }
  `,
})
export class ItemSuffixesComponent {
  readonly suffixes = input.required<readonly ItemSuffix[]>();
}
