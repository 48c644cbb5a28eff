import { computed, Directive, inject, input } from '@angular/core';
import { PreviewService } from '../../thumbnails/index.ts';
import { type BrowserItem, kindOf } from '../../widgets/index.ts';
import { ItemCommands } from './item-commands.ts';
import { ItemContextMenu } from './item-context-menu.ts';
import { ItemDrag } from './item-drag.ts';
import { ItemDrop } from './item-drop.ts';
import { elementIdOf, getUniqueItemId } from './item-ids.ts';
import { ItemFacts } from './item-facts.ts';
import { ItemPictures } from './item-pictures.ts';
import { ItemSelection } from './item-selection.ts';
import { ItemSources } from './item-sources.ts';
import { ItemStatus } from './item-status.ts';

/** Makes an element behave as an item of the file browser, and looks up what its template draws. */
@Directive({
  selector: '[browserItem]',
  exportAs: 'browserItem',
  host: {
    '[id]': 'elementId()',
    '[attr.itemid]': 'itemId()',
    '[attr.aria-selected]': 'isSelected()',
    draggable: 'true',
    '[class.active]': 'selection.active() === browserItem().stats.abspath',
    '[class.animate-drag-hover-charge]': 'isOpening()',
    '(mousedown)': 'press($event)',
    '(mouseup)': 'selection.onItemMouseUp($event, browserItem())',
    '(dblclick)': 'commands.open(browserItem())',
    '(contextmenu)': 'menu.showContextMenuForFileOrDir($event, browserItem())',
    '(dragstart)': 'drag.dragstart($event, browserItem())',
    '(dragover)': 'drag.dragoverItem($event, browserItem())',
    '(dragleave)': 'drag.dragleaveItem($event)',
    '(dragend)': 'drag.dragend($event)',
    '(drop)': 'itemDrop.dropOnItem($event, browserItem())',
  },
})
export class BrowserItemDirective {
  readonly browserItem = input.required<BrowserItem>();
  protected readonly selection = inject(ItemSelection);
  protected readonly commands = inject(ItemCommands);
  protected readonly menu = inject(ItemContextMenu);
  protected readonly drag = inject(ItemDrag);
  protected readonly itemDrop = inject(ItemDrop);
  private readonly facts = inject(ItemFacts);
  private readonly status = inject(ItemStatus);
  private readonly sources = inject(ItemSources);
  private readonly pictures = inject(ItemPictures);
  private readonly previewService = inject(PreviewService);

  protected readonly itemId = computed(() => getUniqueItemId(this.browserItem().stats.abspath));
  protected readonly elementId = computed(() => elementIdOf(this.itemId()));

  protected readonly isOpening = computed(() => this.drag.hoverItemPath() === this.browserItem().stats.abspath);
  /** What stands before the name when items of many folders are listed. */
  readonly folder = computed(() => {
    const { displayName, stats } = this.browserItem();
    return displayName.slice(0, displayName.length - stats.basename.length);
  });
  readonly kind = computed(() => kindOf(this.browserItem().stats));
  readonly isSelected = computed(() => this.selection.isSelected(this.browserItem()));
  readonly sysStats = computed(() => this.facts.sysStatsOf(this.browserItem().stats.abspath));
  readonly badge = computed(() => this.status.badgeOf(this.browserItem().stats.relpath));
  readonly marks = computed(() => this.sources.marksOf(this.browserItem()));
  readonly suffixes = computed(() => this.sources.suffixesOf(this.browserItem()));
  readonly trackingText = computed(() => {
    if (!this.badge().isIncluded) return '';
    return `Tracking ${this.browserItem().stats.isDir ? 'files' : 'file'} locally`;
  });
  readonly thumb = computed(() => this.pictures.thumbOf(this.browserItem()));
  readonly isSymbol = computed(() => this.previewService.isSymbolThumbnail(this.thumb()));

  protected press(event: MouseEvent): void {
    this.selection.onItemMouseDown(event, this.browserItem());
    if (event.button === 0) this.drag.prepare(this.browserItem());
  }
}
