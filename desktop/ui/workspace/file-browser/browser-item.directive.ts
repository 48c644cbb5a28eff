import { computed, Directive, inject, input } from '@angular/core';
import { toHexString } from '../../core/index.ts';
import { PreviewService } from '../../compare/index.ts';
import type { BrowserItem } from './browser-item.ts';
import { ItemCommands } from './item-commands.ts';
import { ItemFacts } from './item-facts.ts';
import { ItemSelection } from './item-selection.ts';
import { ItemStatus } from './item-status.ts';

/** The id of an item's element. It is made of the path, so that it stays with the item. */
const getUniqueItemId = (abspath: string): string => toHexString(abspath);
export const elementIdOf = (abspath: string): string => `id-orvik-changeview-item-${getUniqueItemId(abspath)}`;

/** Makes an element behave as an item of the file browser, and looks up what its template draws. */
@Directive({
  selector: '[browserItem]',
  exportAs: 'browserItem',
  host: {
    '[id]': 'elementId()',
    '[attr.itemid]': 'itemId()',
    '[attr.aria-selected]': 'isSelected()',
    '(mousedown)': 'selection.onItemMouseDown($event, browserItem())',
    '(mouseup)': 'selection.onItemMouseUp($event, browserItem())',
    '(dblclick)': 'commands.open(browserItem())',
  },
})
export class BrowserItemDirective {
  readonly browserItem = input.required<BrowserItem>();
  protected readonly selection = inject(ItemSelection);
  protected readonly commands = inject(ItemCommands);
  private readonly facts = inject(ItemFacts);
  private readonly status = inject(ItemStatus);
  private readonly previewService = inject(PreviewService);

  protected readonly itemId = computed(() => getUniqueItemId(this.browserItem().stats.abspath));
  protected readonly elementId = computed(() => elementIdOf(this.browserItem().stats.abspath));

  readonly isSelected = computed(() => this.selection.isSelected(this.browserItem()));
  readonly sysStats = computed(() => this.facts.sysStatsOf(this.browserItem().stats.abspath));
  readonly badge = computed(() => this.status.badgeOf(this.browserItem().stats.relpath));
  readonly trackingText = computed(() => {
    if (!this.badge().isIncluded) return '';
    return `Tracking ${this.browserItem().stats.isDir ? 'files' : 'file'} locally`;
  });
  readonly thumb = computed(() => {
    const { isDir, abspath, basename } = this.browserItem().stats;
    return this.previewService.getDefaultThumbnailUrl(isDir, abspath, basename, this.sysStats().mtime);
  });
}
