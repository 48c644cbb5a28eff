import { computed, inject, Injectable, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { errorToMessage, type VersionModel } from '../../backend/index.ts';
import { FlowSteps } from '../../core/index.ts';
import { OvkWorkspaceService } from '../store/ovk-workspace.service.ts';
import {
  buildFilteredFileView,
  buildStatusKindByPath,
  buildUnfilteredFileView,
  groupByFolder,
  hasChangedItems,
} from './version-view-items.ts';
import { VersionViewOptions } from './version-view-options.ts';
import { type SelectedVersion, VersionViewStateService } from './version-view-state.service.ts';

/** What the selected version holds, and the part of it that is listed. */
@Injectable()
export class VersionViewContent {
  private readonly steps = inject(FlowSteps);
  private readonly ovkWorkspaceService = inject(OvkWorkspaceService);
  private readonly versionViewStateService = inject(VersionViewStateService);
  private readonly options = inject(VersionViewOptions);

  private readonly version = signal<VersionModel | null>(null);
  private readonly hasParent = signal(false);
  readonly loadingVersion = signal(false);
  /** Why the version can't be shown; empty when it can. */
  private readonly failure = signal('');
  /** A path in the version; its root is the empty text. */
  readonly folder = signal('');
  private loads = 0;

  /** The first version of a timeline has nothing to be compared with. */
  private readonly comparison = computed(() => (this.hasParent() ? (this.version()?.Comparison ?? null) : null));
  private readonly kinds = computed(() => buildStatusKindByPath(this.comparison()));
  private readonly folders = computed(() => groupByFolder(this.version()?.Items ?? []));
  readonly hasChangedItems = computed(() => hasChangedItems(this.comparison()));
  readonly noChangesReason = computed(
    () =>
      this.failure() ||
      (this.hasParent()
        ? 'The local version is identical to its parent version.'
        : 'No local changes to track. This is the first version in your timeline.'),
  );
  readonly items = computed(() =>
    this.options.filterChangedItems()
      ? buildFilteredFileView(this.comparison())
      : buildUnfilteredFileView(this.folder(), this.folders().get(this.folder()) ?? [], this.kinds()),
  );
  readonly emptyText = computed(() => (this.items().length ? '' : this.noChangesReason()));

  readonly message = computed(() => this.version()?.getMessage() ?? '');
  readonly date = computed(() => this.version()?.getDate() ?? 0);
  readonly labels = computed(() => this.version()?.data().getLabelsList() ?? []);
  readonly agentData = computed(() => [...(this.version()?.data().getAgentdataMap() ?? [])]);
  readonly userData = computed(() => [...(this.version()?.data().getUserdataMap() ?? [])]);

  constructor() {
    this.versionViewStateService.onSelectVersionHash$
      .pipe(takeUntilDestroyed())
      .subscribe((selected) => void this.load(selected));
    this.versionViewStateService.onNavigateDir$
      .pipe(takeUntilDestroyed())
      .subscribe((relpath) => this.folder.set(relpath));
    void this.load(this.versionViewStateService.getSelectedVersion());
  }

  /** The folders that lie in one, in the order of the version. */
  subfoldersOf(folder: string): { path: string; basename: string }[] {
    return (this.folders().get(folder) ?? []).filter(({ isDir }) => isDir);
  }

  /** The version that was selected last wins, however long an earlier one takes. */
  private async load({ workdir, hash }: SelectedVersion): Promise<void> {
    if (!workdir) return;
    const load = ++this.loads;
    this.version.set(null);
    this.failure.set('');
    this.loadingVersion.set(hash !== '');
    if (!hash) return;
    const { version, failure = '' } = await this.read(workdir, hash);
    if (load !== this.loads) return;
    this.failure.set(failure);
    this.hasParent.set(this.ovkWorkspaceService.getParent(workdir, hash) !== null);
    this.version.set(version);
    this.loadingVersion.set(false);
  }

  private async read(workdir: string, hash: string): Promise<{ version: VersionModel | null; failure?: string }> {
    try {
      return { version: await this.ovkWorkspaceService.requestVersion(workdir, hash) };
    } catch (error) {
      const failure = errorToMessage(error);
      this.steps.refuse(failure);
      return { version: null, failure };
    }
  }
}
