import { Component, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { featherCornerUpRight, featherFileMinus } from '@ng-icons/feather-icons';
import { iconoirEdit } from '@ng-icons/iconoir/regular';
import { letsAddSquareFill } from '@ng-icons/lets-icons/fill';
import { tablerFlag, tablerFlagMinus, tablerFlagPlus, tablerKey, tablerLock } from '@ng-icons/tabler-icons';
import type { ItemBadge } from './browser-item.ts';

const featherCircleFilled = '<svg viewBox="0 0 24 24" fill="currentColor"><circle cx="12" cy="12" r="5" /></svg>';

const semiBold = (icon: string): string => icon.replace('var(--ng-icon__stroke-width, 2)', '2.5');

/** Draws a badge, if there is anything to say. */
@Component({
  selector: 'orvik-item-mark',
  imports: [MatTooltip, NgIcon],
  viewProviders: [
    provideIcons({
      featherCircleFilled,
      featherCornerUpRight,
      featherFileMinus,
      iconoirEdit,
      letsAddSquareFill,
      tablerFlagSemiBold: semiBold(tablerFlag),
      tablerFlagAddSemiBold: semiBold(tablerFlagPlus),
      tablerFlagRemoveSemiBold: semiBold(tablerFlagMinus),
      tablerIconKey: tablerKey,
      tablerIconLock: tablerLock,
    }),
  ],
  template: `
    @if (badge().icon; as icon) {
      <span
        class="{{ badge().iconClass }}"
        role="img"
        [attr.aria-label]="badge().tooltip"
        [matTooltip]="badge().tooltip"
      >
        <ng-icon class="icon" [name]="icon" />
      </span>
    }
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class ItemMarkComponent {
  readonly badge = input.required<ItemBadge>();
}
