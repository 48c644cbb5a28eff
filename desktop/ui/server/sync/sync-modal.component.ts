import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerChevronRight } from '@ng-icons/tabler-icons';
import { errorToMessage } from '../../backend/index.ts';
import { NoticeComponent } from '../../connection/index.ts';
import { AppButtonComponent, DialogFrameComponent, TERMINOLOGY_SYNC } from '../../core/index.ts';
import { type SyncPreview, XQSyncService } from '../../server-data/index.ts';
import { FileLinesComponent } from '../../widgets/index.ts';
import type { SyncModalData, SyncModalResult } from './open-sync-modal.ts';
import { describeDeletions, describeSyncPreview, hasFilesToSync, syncLineOf } from './sync-preview-texts.ts';

type Loaded = { kind: 'loading' } | { kind: 'ready'; preview: SyncPreview } | { kind: 'failed'; reason: string };

const notLoaded = 'Could not load sync preview. Please close window and try again.';

/** What a sync would bring, and whether to do it. */
@Component({
  selector: 'app-sync-modal',
  imports: [AppButtonComponent, DialogFrameComponent, FileLinesComponent, NgIcon, NoticeComponent],
  viewProviders: [provideIcons({ phosphorCircleNotch, tablerChevronRight })],
  templateUrl: './sync-modal.component.html',
  styles: `
    .loading {
      display: grid;
      place-items: center;
      gap: var(--space);
      padding: var(--space-section);
      color: var(--text-quiet);
    }
    .advanced {
      flex: none;
    }
  `,
})
export class SyncModalComponent {
  private readonly xqSyncService = inject(XQSyncService);
  private readonly dialogRef = inject<MatDialogRef<unknown, SyncModalResult>>(MatDialogRef);
  protected readonly data = inject<SyncModalData>(MAT_DIALOG_DATA);
  protected readonly syncLabel = TERMINOLOGY_SYNC;
  protected readonly title = this.data.syncToLabel
    ? `${TERMINOLOGY_SYNC} Changelist @${this.data.change}`
    : `${TERMINOLOGY_SYNC} Files`;

  protected readonly force = signal(false);
  protected readonly stack = signal(false);
  protected readonly loaded = signal<Loaded>({ kind: 'loading' });
  private latestRequest = 0;

  private readonly preview = computed(() => {
    const loaded = this.loaded();
    return loaded.kind === 'ready' ? loaded.preview : undefined;
  });
  protected readonly description = computed(() => {
    const preview = this.preview();
    return preview ? describeSyncPreview(preview, this.data.change) : [];
  });
  /** What to know before going on, or why that is impossible. */
  protected readonly warning = computed(() => {
    const preview = this.preview();
    return preview ? preview.obstacle || describeDeletions(preview) : '';
  });
  protected readonly files = computed(() => this.preview()?.getSync().getFilesList() ?? []);
  protected readonly lineOf = syncLineOf;
  protected readonly isSyncButtonActive = computed(() => {
    const preview = this.preview();
    return this.force() || (preview !== undefined && preview.getCanSync() && hasFilesToSync(preview));
  });

  constructor() {
    void this.load();
  }

  /** With force there is more to fetch. */
  protected onToggleForce(): void {
    this.force.update((force) => !force);
    void this.load();
  }

  protected sync(): void {
    if (this.isSyncButtonActive()) this.dialogRef.close({ proceed: true, force: this.force(), rebase: !this.stack() });
  }

  protected cancel(): void {
    this.dialogRef.close({ proceed: false, force: false, rebase: false });
  }

  private async load(): Promise<void> {
    const request = ++this.latestRequest;
    this.loaded.set({ kind: 'loading' });
    const loaded = await this.fetchPreview().then(
      (preview): Loaded => (preview ? { kind: 'ready', preview } : { kind: 'failed', reason: notLoaded }),
      (error: unknown): Loaded => ({ kind: 'failed', reason: errorToMessage(error) }),
    );
    if (request === this.latestRequest) this.loaded.set(loaded);
  }

  private fetchPreview(): Promise<SyncPreview | null> {
    const { cwd, change, syncToLabel, patterns, dir, rev } = this.data;
    const force = this.force();
    return syncToLabel
      ? this.xqSyncService.fetchSyncPreview(cwd, change, force)
      : this.xqSyncService.syncFilesPreview(cwd, patterns, { listFiles: true, force, dir, rev });
  }
}
