import { Component, computed, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { featherArrowDown, featherArrowUp } from '@ng-icons/feather-icons';
import { tablerArrowGuide } from '@ng-icons/tabler-icons';
import { ExchangeType } from '../backend/index.ts';

/** How a local version and a changelist belong together. Of a shelf there is nothing to say. */
const icons: Readonly<Partial<Record<number, string>>> = {
  [ExchangeType.ExchangeType_Submit]: 'featherArrowUp',
  [ExchangeType.ExchangeType_Sync]: 'featherArrowDown',
  [ExchangeType.ExchangeType_Pending]: 'tablerArrowGuide',
};

/** A small button that leads from a local version to its changelist, or back. */
@Component({
  selector: 'button[exchangeTag]',
  imports: [NgIcon],
  hostDirectives: [{ directive: MatTooltip, inputs: ['matTooltip: hint'] }],
  viewProviders: [provideIcons({ featherArrowDown, featherArrowUp, tablerArrowGuide })],
  host: { '[class]': 'look()', '[attr.aria-label]': 'hint() || null' },
  template: `
    @if (icon(); as icon) {
      <ng-icon class="icon tiny" [name]="icon" />
    }
    <ng-content />
  `,
  styles: `
    :host {
      display: inline-flex;
      flex: none;
      align-items: center;
      gap: 3px;
      padding: 0 6px 0 4px;
      border: 1px solid currentcolor;
      border-radius: var(--round-full);
      background: none;
      font-size: var(--type-small);
      line-height: var(--line-small);
      cursor: pointer;
    }
    :host(:hover) {
      color: var(--text-strong);
    }
    :host(.ovk-exchange-tag-ready) {
      color: var(--green);
    }
    :host(.ovk-exchange-tag-pending) {
      color: var(--orange);
    }
    :host(.ovk-exchange-tag-inactive) {
      color: var(--grey);
      cursor: default;
    }
  `,
})
export class ExchangeTagComponent {
  /** One of `ExchangeType`. */
  readonly exchangeTag = input.required<number>();
  readonly hint = input('');
  readonly look = input('ovk-exchange-tag-ready');
  protected readonly icon = computed(() => icons[this.exchangeTag()]);
}
