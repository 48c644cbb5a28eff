import { CdkVirtualScrollableElement } from '@angular/cdk/scrolling';
import { Component, computed, DestroyRef, ElementRef, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { StoreCreation } from '../../create-workspace/index.ts';
import { AppBusyState, AppState } from '../../core/index.ts';
import { ActiveFilePanelStateService, FilePanel } from '../../widgets/index.ts';
import { elementIdOf, getUniqueItemId } from './item-ids.ts';
import { BrowserKeys } from './browser-keys.ts';
import { BrowserList } from './browser-list.ts';
import { BrowserLocation } from './browser-location.ts';
import { ChangeViewGridComponent } from './changeview-grid.component.ts';
import { ChangeViewListComponent } from './changeview-list.component.ts';
import { ChangeViewToolbarComponent } from './changeview-toolbar.component.ts';
import { DirectoryListing } from './directory-listing.ts';
import { tellCutName } from './cut-names.ts';
import { fileBrowserParts } from './file-browser-parts.ts';
import { focusItems } from './focus-items.ts';
import { ItemContextMenu } from './item-context-menu.ts';
import { ItemDrag } from './item-drag.ts';
import { ItemDrop } from './item-drop.ts';
import { ItemLayout } from './item-layout.ts';
import { ItemSelection } from './item-selection.ts';

/** The file browser: the folder in which the window stands. */
@Component({
  selector: 'changeview',
  imports: [
    CdkVirtualScrollableElement,
    ChangeViewGridComponent,
    ChangeViewListComponent,
    ChangeViewToolbarComponent,
    NgIcon,
  ],
  viewProviders: [provideIcons({ phosphorCircleNotch })],
  providers: fileBrowserParts,
  host: {
    tabindex: '-1',
    '[class.quiet]': 'isQuiet()',
    '(focusin)': 'activate()',
    '(keydown)': 'keys.onKeyDown($event)',
    '(dragover)': 'drag.dragoverSection($event)',
    '(dragleave)': 'drag.dragleaveSection($event)',
    '(drop)': 'itemDrop.dropOnSection($event)',
  },
  templateUrl: './changeview.component.html',
  styleUrl: './changeview.component.css',
})
export class ChangeViewComponent {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly activeFilePanelStateService = inject(ActiveFilePanelStateService);
  private readonly location = inject(BrowserLocation);
  private readonly newWorkspace = inject(StoreCreation).newWorkspace;
  protected readonly tellCutName = tellCutName;
  protected readonly keys = inject(BrowserKeys);
  protected readonly list = inject(BrowserList);
  protected readonly layout = inject(ItemLayout);
  protected readonly selection = inject(ItemSelection);
  protected readonly menu = inject(ItemContextMenu);
  protected readonly drag = inject(ItemDrag);
  protected readonly itemDrop = inject(ItemDrop);
  /** The other panel shows one of its files here: what is selected there is what people work with. */
  protected readonly isQuiet = computed(
    () => this.activeFilePanelStateService.active() === FilePanel.CommitviewManaged,
  );
  private readonly appState = toSignal(AppState.getAppStateSubject(), { requireSync: true });
  protected readonly busy = computed(() => this.appState() !== AppBusyState.NOTHING);
  protected readonly loading = computed(() => this.appState() === AppBusyState.LOADING);
  protected readonly isNewWorkspace = computed(
    () => this.list.isFolderEmpty() && this.location.activeNav().absPath === this.newWorkspace(),
  );

  /** The list has a row of headings. */
  protected readonly rowCount = computed(() =>
    this.layout.isGrid() ? this.layout.gridRows().length : this.list.items().length + 1,
  );
  /** What a screen reader takes for focused, while its element is on the page. */
  protected readonly activeElementId = computed(() => {
    const active = this.selection.active();
    return this.layout.drawnItems().some(({ stats }) => stats.abspath === active)
      ? elementIdOf(getUniqueItemId(active!))
      : null;
  });

  constructor() {
    inject(DirectoryListing);
    const observer = new ResizeObserver(() => {
      this.layout.hostRefWidth.set(this.element.offsetWidth);
      this.layout.virtualScroll()?.checkViewportSize();
    });
    observer.observe(this.element);
    // Before any item hears of the press, so that the panel is active when it is selected.
    const press = ({ target }: MouseEvent): void => {
      if (target instanceof HTMLInputElement) return;
      // Whoever comes by mouse needs no frame around the list, also after typing.
      focusItems(this.element, { focusVisible: false });
      this.activate();
    };
    this.element.addEventListener('mousedown', press, { capture: true });
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }

  protected activate(): void {
    this.activeFilePanelStateService.activate(FilePanel.Changeview);
  }
}
