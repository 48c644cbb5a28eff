import { ScrollingModule } from '@angular/cdk/scrolling';
import { Component, inject } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { PreviewType, toFileUrl } from '../../core/index.ts';
import { BrowserItemDirective } from './browser-item.directive.ts';
import { pause, play, scrub } from './film.ts';
import { ItemLayout } from './item-layout.ts';
import { ItemMarkComponent } from './item-mark.component.ts';
import { ItemViewportDirective } from './item-viewport.directive.ts';
import { ViewOptions } from './view-options.ts';

/** The items as pictures, in rows that fill the width. */
@Component({
  selector: 'changeview-grid',
  imports: [BrowserItemDirective, ItemMarkComponent, ItemViewportDirective, MatTooltip, ScrollingModule],
  templateUrl: './changeview-grid.component.html',
})
export class ChangeViewGridComponent {
  protected readonly layout = inject(ItemLayout);
  protected readonly gridItemHeight = inject(ViewOptions).gridItemHeight;
  protected readonly PreviewType = PreviewType;
  protected readonly toFileUrl = toFileUrl;
  protected readonly rowNumber = (row: number): number => row;
  protected readonly scrub = scrub;
  protected readonly play = play;
  protected readonly pause = pause;
}
