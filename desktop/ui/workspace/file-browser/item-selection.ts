import { computed, inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import {
  ChangeViewStateService,
  type FileSelection,
  hasPlatformModifier,
  isSecondaryClick,
  parentPath,
} from '../../core/index.ts';
import {
  ActiveFilePanelStateService,
  type BrowserItem,
  FilePanel,
  isParentEntry,
  MultiSelection,
  PARENT_ENTRY,
} from '../../widgets/index.ts';
import { BrowserList } from './browser-list.ts';
import { BrowserLocation } from './browser-location.ts';
import { ItemLayout } from './item-layout.ts';

function toFileSelection({ stats, hasDiskData }: BrowserItem): FileSelection {
  const { relpath, abspath, isDir, isPackage } = stats;
  return { relpath, abspath, objectpath: abspath, isDir, isPackage, isVirtual: !hasDiskData };
}

/** Which items are selected, by mouse, by keyboard and by whoever else selects a file of this window. */
@Injectable()
export class ItemSelection {
  private readonly changeViewStateService = inject(ChangeViewStateService);
  private readonly location = inject(BrowserLocation);
  private readonly list = inject(BrowserList);
  private readonly layout = inject(ItemLayout);
  private readonly multiSelect = new MultiSelection();

  /** A press on one of several selected items leaves them selected, as a drag may follow. The release decides. */
  private pendingCollapseAbspath: string | null = null;

  /** Once a filter of the whole workspace is off, files of other folders that were selected in it are meant no longer. */
  private readonly meant = computed(() => {
    const { absPath } = this.location.activeNav();
    const all = this.multiSelect.getAll();
    return this.list.showsWorkspace() ? all : all.filter((path) => parentPath(path) === absPath);
  });

  /** How many are selected, as long as a filter hides some of them. */
  readonly selectionIndicatorText = computed(() => {
    if (this.list.loadingDir()) return undefined;
    const all = this.meant();
    const visible = all.filter((abspath) => this.list.indexOf(abspath) >= 0).length;
    return visible === all.length ? undefined : `${all.length} selected (${visible} visible)`;
  });

  /** From which ranges start. */
  readonly active = computed(() => this.multiSelect.getActive());

  constructor() {
    // Somebody may have selected it before this list was there, and keys act on it.
    const { abspath } = this.changeViewStateService.getSelectedFile();
    if (abspath) this.multiSelect.select(abspath);
    this.changeViewStateService.onSelectFile$.pipe(takeUntilDestroyed()).subscribe((file) => this.onSelectFile(file));
    inject(ActiveFilePanelStateService)
      .onPanelActivated$.pipe(takeUntilDestroyed())
      .subscribe((panel) => {
        if (panel !== FilePanel.Changeview) this.clear();
      });
  }

  isSelected({ stats }: BrowserItem): boolean {
    return this.multiSelect.isSelected(stats.abspath);
  }

  /** The item that commands for one file mean, while it is listed. */
  getSelectedItem(): BrowserItem | undefined {
    return this.list.find(this.changeViewStateService.getSelectedFile().abspath ?? '');
  }

  /** The selected items that are listed. */
  selectedItems(): BrowserItem[] {
    return this.multiSelect.getAll().flatMap((abspath) => this.list.find(abspath) ?? []);
  }

  /** What a key acts on. The window can still have a file for selected that the folder doesn't show. */
  keyTargets(): string[] {
    return this.meant().filter((path) => path !== PARENT_ENTRY);
  }

  /** An item, with all others when it is one of several that are selected. A filter may hide some of them. */
  pathsWith(abspath: string): string[] {
    const meant = this.meant();
    return (meant.includes(abspath) ? meant : [abspath]).filter((path) => path !== PARENT_ENTRY);
  }

  /** Where to go on once these items are gone: what follows the last of them, or comes before it at the end. */
  neighbourOf(paths: readonly string[]): BrowserItem | undefined {
    const gone = new Set(paths);
    const stays = (item: BrowserItem): boolean => !isParentEntry(item) && !gone.has(item.stats.abspath);
    const items = this.list.items();
    const last = items.findLastIndex(({ stats }) => gone.has(stats.abspath));
    return items.slice(last + 1).find(stays) ?? items.slice(0, last + 1).findLast(stays);
  }

  /** What the window has left meanwhile stays unselected: the next key would act on it unseen. */
  selectItem(item: BrowserItem): void {
    if (!this.list.find(item.stats.abspath)) return;
    this.multiSelect.select(item.stats.abspath);
    this.syncSelectionState(item);
    this.layout.scrollIntoView(item.stats.abspath);
  }

  selectAllItems(): void {
    const [first, ...rest] = this.list.items().filter((item) => !isParentEntry(item));
    if (!first) return;
    this.multiSelect.select(first.stats.abspath);
    this.multiSelect.selectRange(
      rest.map(({ stats }) => stats.abspath),
      true,
    );
    this.syncSelectionState(first);
  }

  clear(): void {
    if (!this.multiSelect.hasSelection()) return;
    this.multiSelect.clear();
    this.syncSelectionState();
  }

  onItemMouseDown(event: MouseEvent, item: BrowserItem): void {
    event.stopPropagation();
    if (isSecondaryClick(event) || isParentEntry(item)) return;
    this.pendingCollapseAbspath = null;
    const { abspath } = item.stats;
    if (event.shiftKey && this.multiSelect.hasSelection()) {
      const range = this.rangeTo(abspath);
      if (range) this.multiSelect.selectRange(range, hasPlatformModifier(event));
    } else if (hasPlatformModifier(event)) this.multiSelect.toggle(abspath);
    else if (this.multiSelect.isSelected(abspath) && this.multiSelect.size() > 1) this.pendingCollapseAbspath = abspath;
    else this.multiSelect.select(abspath);
    this.syncSelectionState(item);
  }

  onItemMouseUp(event: MouseEvent, item: BrowserItem): void {
    if (isSecondaryClick(event)) return;
    if (this.pendingCollapseAbspath === item.stats.abspath) {
      this.multiSelect.select(item.stats.abspath);
      this.syncSelectionState(item);
    }
    this.pendingCollapseAbspath = null;
  }

  clickInEmptySpace(event: MouseEvent): void {
    event.stopPropagation();
    this.pendingCollapseAbspath = null;
    this.clear();
  }

  /** A drag has begun: everything stays selected. */
  keepForDrag(): void {
    this.pendingCollapseAbspath = null;
  }

  /** These items are no more. */
  forget(paths: ReadonlySet<string>): void {
    const kept = this.multiSelect.getAll().filter((path) => !paths.has(path));
    if (kept.length === this.multiSelect.size()) return;
    this.multiSelect.pruneToLiveKeys(kept);
    if (paths.has(this.changeViewStateService.getSelectedFile().abspath ?? '')) this.syncSelectionState();
  }

  /** A menu opens at an item: it means the whole selection when the item is part of it. */
  selectForMenu(item: BrowserItem): void {
    if (!this.isSelected(item)) this.multiSelect.select(item.stats.abspath);
    this.syncSelectionState(item);
  }

  /** Everything from the active item to another, or nothing when the active one isn't listed. */
  private rangeTo(abspath: string): string[] | undefined {
    const ends = [this.list.indexOf(this.multiSelect.getActive() ?? ''), this.list.indexOf(abspath)];
    if (ends.includes(-1)) return undefined;
    const items = this.list.items().slice(Math.min(...ends), Math.max(...ends) + 1);
    return items.filter((item) => !isParentEntry(item)).map(({ stats }) => stats.abspath);
  }

  /** Tells the window which file is selected: the item, else the active one, else none. */
  private syncSelectionState(item?: BrowserItem): void {
    const shown = item && this.isSelected(item) ? item : this.list.find(this.multiSelect.getActive() ?? '');
    if (shown) this.changeViewStateService.selectFile(toFileSelection(shown));
    else this.changeViewStateService.clear();
  }

  /** What was selected here is in view already; what others select is brought there. */
  private onSelectFile({ abspath }: FileSelection): void {
    if (!abspath) return this.multiSelect.clear();
    if (this.multiSelect.isSelected(abspath)) return;
    this.multiSelect.select(abspath);
    this.layout.scrollIntoView(abspath);
  }
}
