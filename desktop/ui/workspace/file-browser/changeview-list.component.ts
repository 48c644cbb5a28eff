import { ScrollingModule } from '@angular/cdk/scrolling';
import { Component, inject } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { BrowserItemDirective } from './browser-item.directive.ts';
import { BrowserList } from './browser-list.ts';
import { BrowserLocation } from './browser-location.ts';
import { type BrowserItem, FileNameDirective, ItemMarkComponent } from '../../widgets/index.ts';
import { drawingKeyOf } from './item-ids.ts';
import { ItemSelection } from './item-selection.ts';
import { ItemSources } from './item-sources.ts';
import { ItemSuffixesComponent } from './item-suffixes.component.ts';
import { ItemViewportDirective } from './item-viewport.directive.ts';
import { LIST_ITEM_HEIGHT } from './view-options.ts';

/** The items one below the other, with time and size. */
@Component({
  selector: 'changeview-list',
  imports: [
    BrowserItemDirective,
    FileNameDirective,
    ItemMarkComponent,
    ItemSuffixesComponent,
    ItemViewportDirective,
    MatTooltip,
    ScrollingModule,
  ],
  templateUrl: './changeview-list.component.html',
  styles: `
    .items-row > .name-cell {
      display: flex;
      align-items: center;
      gap: var(--space);
    }
  `,
})
export class ChangeViewListComponent {
  protected readonly list = inject(BrowserList);
  protected readonly sources = inject(ItemSources);
  protected readonly isInWorkspace = inject(BrowserLocation).isInWorkspace;
  private readonly selection = inject(ItemSelection);
  protected readonly listItemHeight = LIST_ITEM_HEIGHT;
  protected readonly trackByFn = (_position: number, item: BrowserItem): string => drawingKeyOf(item);

  protected rowClass(item: BrowserItem, odd: boolean): string {
    if (this.selection.isSelected(item)) return 'ovk-bg-selected';
    return odd ? 'ovk-bg-not-selected-odd' : 'ovk-bg-not-selected-even';
  }
}
