import { Component, DestroyRef, type ElementRef, inject, viewChild } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { featherEye, featherFileMinus, featherX } from '@ng-icons/feather-icons';
import { tablerEdit, tablerFlag, tablerLock, tablerSearch } from '@ng-icons/tabler-icons';
import { ChangeViewStateService, IconButtonComponent } from '../../core/index.ts';
import { LayoutSwitchComponent, OneStopDirective, ToggleButtonComponent } from '../../widgets/index.ts';
import { BrowserList } from './browser-list.ts';
import { BrowserLocation } from './browser-location.ts';
import { DirectoryListing } from './directory-listing.ts';
import { ItemSelection } from './item-selection.ts';
import { ItemSources } from './item-sources.ts';
import { ItemStatus } from './item-status.ts';
import { ViewOptions } from './view-options.ts';

/** The list follows the filter box once the typing pauses. */
const TYPING_PAUSE_MS = 100;

/** Decides which items are listed, and how. */
@Component({
  selector: 'changeview-toolbar',
  imports: [IconButtonComponent, MatTooltip, NgIcon, LayoutSwitchComponent, OneStopDirective, ToggleButtonComponent],
  viewProviders: [
    provideIcons({ featherEye, featherFileMinus, featherX, tablerEdit, tablerFlag, tablerLock, tablerSearch }),
  ],
  templateUrl: './changeview-toolbar.component.html',
  styleUrl: './changeview-toolbar.component.css',
})
export class ChangeViewToolbarComponent {
  protected readonly filters = inject(ChangeViewStateService);
  protected readonly isInWorkspace = inject(BrowserLocation).isInWorkspace;
  protected readonly list = inject(BrowserList);
  protected readonly listing = inject(DirectoryListing);
  protected readonly options = inject(ViewOptions);
  protected readonly selection = inject(ItemSelection);
  protected readonly sources = inject(ItemSources);
  protected readonly status = inject(ItemStatus);

  private readonly filterInput = viewChild.required<ElementRef<HTMLInputElement>>('filterInput');
  private typing: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.typing));
  }

  protected filterChange(): void {
    clearTimeout(this.typing);
    this.typing = setTimeout(() => this.list.searchText.set(this.filterInput().nativeElement.value), TYPING_PAUSE_MS);
  }

  protected resetFilter(): void {
    clearTimeout(this.typing);
    this.filterInput().nativeElement.value = '';
    this.filterInput().nativeElement.focus();
    this.list.searchText.set('');
  }
}
