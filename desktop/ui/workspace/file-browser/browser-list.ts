import { computed, inject, Injectable, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ChangeViewStateService, type DirListing } from '../../core/index.ts';
import { BrowserLocation } from './browser-location.ts';
import type { BrowserItem } from '../../widgets/index.ts';
import { addServerItems, buildDirectoryContextView, hasParentEntry, parentEntry } from './directory-context.ts';
import { emptyListText, filterItemsForSearch } from './item-filters.ts';
import { ItemStatus } from './item-status.ts';
import { ItemSources } from './item-sources.ts';
import { sliced } from './sliced.ts';
import { listWorkspaceFiles } from './workspace-context.ts';

/** A file and a folder with the same path are not the same. */
const nameOf = ({ absPath, isDir }: DirListing): string => (isDir ? `${absPath}/` : absPath);

/** What the file browser lists, in the order in which it stands there. */
@Injectable()
export class BrowserList {
  private readonly location = inject(BrowserLocation);
  private readonly status = inject(ItemStatus);
  private readonly sources = inject(ItemSources);
  private readonly changeViewStateService = inject(ChangeViewStateService);

  readonly diskItems = signal<readonly DirListing[]>([]);
  /** Whether the folder is being read and nothing of it is known yet. */
  readonly loadingDir = signal(true);
  /** Whether somebody has just entered the folder, and it was never read since. */
  readonly isUnread = signal(true);
  /** What the item filter holds. */
  readonly searchText = signal('');

  private readonly changedFlag = toSignal(this.changeViewStateService.onFilterChangedFiles$, {
    initialValue: this.changeViewStateService.getFilterChangedFiles(),
  });
  private readonly ignoredFlag = toSignal(this.changeViewStateService.onFilterIgnoredFiles$, {
    initialValue: this.changeViewStateService.getFilterIgnoredFiles(),
  });
  readonly isFilteredChangedItems = computed(() => this.changedFlag() && this.status.hasChangedItems());
  /** Also where nothing is ignored: an empty folder says so, and the filter can be switched off there. */
  readonly isFilteredIgnoredItems = computed(() => this.location.isInWorkspace() && this.ignoredFlag());
  /** A filter that works on the whole workspace leaves the folder behind. */
  readonly showsWorkspace = computed(
    () => this.location.isInWorkspace() && (this.isFilteredChangedItems() || this.sources.isFiltered()),
  );

  /** Sorting a large folder takes longest, so it waits for nothing but the folder. */
  private readonly diskView = computed(() => buildDirectoryContextView(this.diskItems(), this.location.activeNav()));
  private readonly namesOnDisk = computed(() => new Set(this.diskItems().map(nameOf)));
  private readonly serverView = computed(() => {
    // Nobody knows yet which of them only the server has. Later they stay, as keys go on from the selected one.
    const entries = this.isUnread() ? [] : this.sources.entries();
    const known = entries.length ? this.namesOnDisk() : new Set<string>();
    return buildDirectoryContextView(
      entries.filter((entry) => !known.has(nameOf(entry))),
      this.location.activeNav(),
    );
  });
  private readonly folderItems = computed(() => addServerItems(this.diskView(), this.serverView()));
  private readonly workspaceItems = sliced(() => {
    if (!this.showsWorkspace()) return undefined;
    const statusItems = this.changedFlag() ? this.status.statusItems() : undefined;
    const found = { statusItems, others: this.sources.filteredPaths() };
    return listWorkspaceFiles(found, this.location.activeNav().workspacePath);
  });

  readonly items = computed((): readonly BrowserItem[] => {
    // Until the whole workspace is looked through, the folder stays.
    const files = this.showsWorkspace() ? this.workspaceItems() : undefined;
    if (files) return filterItemsForSearch(files, this.searchText());
    const found = filterItemsForSearch(this.folderItems(), this.searchText());
    const shown = this.isFilteredIgnoredItems()
      ? found.filter(({ stats }) => this.status.isIgnoredInView(stats.relpath))
      : found;
    return hasParentEntry(this.location.activeNav()) ? [parentEntry, ...shown] : shown;
  });
  private readonly positions = computed(() => new Map(this.items().map(({ stats }, index) => [stats.abspath, index])));

  /** Nothing is in the folder, whatever the filters show. */
  readonly isFolderEmpty = computed(() => !this.loadingDir() && !this.folderItems().length);
  /** Why there is nothing to see; empty when there is. */
  readonly emptyText = computed(() => {
    if (this.loadingDir() || this.items().some((item) => item !== parentEntry)) return '';
    return emptyListText({
      text: this.searchText(),
      changed: this.changedFlag(),
      ignored: this.ignoredFlag(),
      other: this.sources.emptyText(),
    });
  });

  /** The place of a path in the list, or -1. */
  indexOf(abspath: string): number {
    return this.positions().get(abspath) ?? -1;
  }

  find(abspath: string): BrowserItem | undefined {
    return this.items()[this.indexOf(abspath)];
  }
}
