import { ScrollingModule } from '@angular/cdk/scrolling';
import { Component, inject } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { ItemMarkComponent, ItemPictureComponent, FileNameDirective } from '../../widgets/index.ts';
import { BrowserItemDirective } from './browser-item.directive.ts';
import { drawingKeyOf } from './item-ids.ts';
import { ItemLayout } from './item-layout.ts';
import { ItemSuffixesComponent } from './item-suffixes.component.ts';
import { ItemViewportDirective } from './item-viewport.directive.ts';
import { ViewOptions } from './view-options.ts';

/** The items as pictures, in rows that fill the width. */
@Component({
  selector: 'changeview-grid',
  imports: [
    BrowserItemDirective,
    ItemMarkComponent,
    ItemPictureComponent,
    ItemSuffixesComponent,
    ItemViewportDirective,
    MatTooltip,
    ScrollingModule,
    FileNameDirective,
  ],
  templateUrl: './changeview-grid.component.html',
})
export class ChangeViewGridComponent {
  protected readonly layout = inject(ItemLayout);
  protected readonly gridItemHeight = inject(ViewOptions).gridItemHeight;
  protected readonly drawingKeyOf = drawingKeyOf;
  protected readonly rowNumber = (row: number): number => row;
}
