import {
  Component,
  computed,
  type ElementRef,
  inject,
  Injector,
  signal,
  viewChild,
  afterNextRender,
} from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef, MatDialogTitle } from '@angular/material/dialog';
import { MatTooltip } from '@angular/material/tooltip';
import { provideIcons } from '@ng-icons/core';
import {
  tablerLayoutColumns,
  tablerLayoutRows,
  tablerLayoutSidebarLeftCollapse,
  tablerLayoutSidebarLeftExpand,
  tablerPilcrow,
} from '@ng-icons/tabler-icons';
import { AppButtonComponent, consume, counted, formatBytes, IconButtonComponent, joinPath } from '../../core/index.ts';
import { PreviewService } from '../../thumbnails/index.ts';
import {
  type BinarySide,
  type Comparison,
  ComparisonAreaComponent,
  type ComparisonWords,
  type Side,
} from '../parts/comparison-area.component.ts';
import { MAX_IMAGE_PREVIEW_BYTES } from './content-tests.ts';
import {
  cachedContent,
  type FetchedDiffContent,
  type FetchedSide,
  isEitherLarger,
  judgeContent,
  type ResolvedDiffPaths,
} from './diff-content.ts';
import type { DiffModalFile } from './diff-sources.ts';
import { DiffPillComponent } from './diff-pill.component.ts';
import { DiffSummaryFileComponent } from './diff-summary-file.component.ts';
import { FilePathComponent, placeAfterKey } from '../../widgets/index.ts';

export interface DiffModalData {
  title: string;
  description: string;
  /** Files that the comparison left out. */
  truncatedCount: number;
  files: readonly DiffModalFile[];
  workdir: string;
  resolvePaths(file: DiffModalFile): Promise<ResolvedDiffPaths>;
}

/** Files that are fetched at the opening, before anybody asks for them. */
const PREFETCHED = 5;
/** Two stand beside each other. */
const COMPARED_PICTURE_SIZE = 1024;
/** Rows that a page key moves by. */
const PAGE = 10;

const words: Omit<ComparisonWords, 'leftSide' | 'rightSide'> = {
  ids: {
    loading: 'id-orvik-diff-text-empty-loading',
    'no-selection': 'id-orvik-diff-text-empty-no-selection',
    binary: 'id-orvik-diff-text-empty-binary',
    'too-large': 'id-orvik-diff-text-empty-too-large',
    'fetch-failed': 'id-orvik-diff-text-empty-fetch-failed',
    pictures: 'id-orvik-diff-image-preview-pane',
    leftPicture: 'id-orvik-diff-image-preview-left',
    rightPicture: 'id-orvik-diff-image-preview-right',
    missing: 'id-orvik-diff-text-missing-local',
    editor: 'id-orvik-diff-text-diff-container',
  },
  noSelection: 'Select a file to see what changed.',
  noLeftPicture: 'No content on this side',
  noRightPicture: 'No content on this side',
};

/** Shows the files of one comparison, one at a time beside their list, or all below each other. */
@Component({
  selector: 'app-diff-modal',
  imports: [
    AppButtonComponent,
    ComparisonAreaComponent,
    DiffPillComponent,
    DiffSummaryFileComponent,
    FilePathComponent,
    IconButtonComponent,
    MatDialogTitle,
    MatTooltip,
  ],
  viewProviders: [
    provideIcons({
      tablerLayoutColumns,
      tablerLayoutRows,
      tablerLayoutSidebarLeftCollapse,
      tablerLayoutSidebarLeftExpand,
      tablerPilcrow,
    }),
  ],
  templateUrl: './diff-modal.component.html',
  styleUrl: './diff-modal.component.css',
})
export class DiffModalComponent {
  private readonly data = inject<DiffModalData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, { cancelled: boolean }>>(MatDialogRef);
  private readonly injector = inject(Injector);
  private readonly previewService = inject(PreviewService);
  private readonly list = viewChild<ElementRef<HTMLElement>>('list');

  protected readonly counted = counted;
  protected readonly title = this.data.title || 'Diff';
  protected readonly description = this.data.description;
  protected readonly files = this.data.files;
  protected readonly truncatedCount = this.data.truncatedCount;

  protected readonly summaryView = signal(false);
  protected readonly summarySideBySide = signal(false);
  protected readonly showWhitespace = signal(false);
  protected readonly fileListCollapsed = signal(false);
  protected readonly selectedFile = signal<DiffModalFile | undefined>(undefined);
  protected readonly words = computed<ComparisonWords>(() => {
    const file = this.selectedFile();
    return { ...words, leftSide: file?.leftLabel ?? '', rightSide: file?.rightLabel ?? '' };
  });
  protected readonly comparison = signal<Comparison>({ state: 'no-selection' });
  protected readonly localFileMissing = signal(false);

  /** Room for the folders, so that all names begin in one line. */
  protected readonly folderWidth = `${Math.max(0, ...this.files.map((file) => file.displayPath.lastIndexOf('/') + 1))}ch`;

  protected readonly fetchContent = cachedContent((file) => this.data.resolvePaths(file));

  constructor() {
    if (this.files[0]) this.selectRow(this.files[0]);
    for (const file of this.files.slice(1, PREFETCHED)) void this.fetchContent(file);
  }

  protected selectRow(file: DiffModalFile): void {
    if (file === this.selectedFile()) return;
    this.selectedFile.set(file);
    this.localFileMissing.set(false);
    this.comparison.set({ state: 'loading' });
    void this.loadDiff(file);
  }

  private async loadDiff(file: DiffModalFile): Promise<void> {
    const content = await this.fetchContent(file);
    if (file !== this.selectedFile()) return;
    this.localFileMissing.set(file.rightIsWorkingCopy && content.right.error !== null);
    this.comparison.set(this.comparisonOf(file, content));
  }

  private comparisonOf(file: DiffModalFile, content: FetchedDiffContent): Comparison {
    const judged = judgeContent(file, content);
    const { left, right } = content;
    switch (judged.kind) {
      case 'failed':
        return { state: 'fetch-failed', error: `Could not load ${judged.label}: ${judged.error}` };
      case 'too-large':
        return { state: 'too-large' };
      case 'binary':
        if (!judged.mimeType || !(left.buf?.length || right.buf?.length))
          return { state: 'binary', sides: [left, right].map((side) => this.factsOf(file, side)) };
        if (isEitherLarger(content, MAX_IMAGE_PREVIEW_BYTES)) return { state: 'too-large' };
        return {
          state: 'image-preview',
          mimeType: judged.mimeType,
          left: left.buf?.length ? left.buf : null,
          right: right.buf?.length ? right.buf : null,
        };
      case 'text': {
        const addressOf = (side: Side): string => `inmemory://diff/${side}/${encodeURIComponent(file.displayPath)}`;
        return {
          state: 'none',
          left: { text: judged.left, address: addressOf('left') },
          right: { text: judged.right, address: addressOf('right') },
        };
      }
    }
  }

  /** Models, films and layered pictures are told apart by looking as well. */
  private factsOf({ displayPath }: DiffModalFile, side: FetchedSide): BinarySide | null {
    if (!side.buf || !side.path) return null;
    const ownPath = joinPath(this.data.workdir, displayPath);
    const picture = this.previewService.getLargePictureHttpUrl(side.path, ownPath, COMPARED_PICTURE_SIZE);
    return { picture, size: formatBytes(side.size) };
  }

  protected onImagePreviewError(side: Side): void {
    const which = side === 'left' ? 'the depot' : 'the change';
    this.comparison.set({
      state: 'fetch-failed',
      error: `Could not decode ${which} image — file may be corrupted or an unsupported format.`,
    });
  }

  protected setSummaryView(summary: boolean): void {
    this.summaryView.set(summary);
  }

  protected toggleSummaryLayout(): void {
    this.summarySideBySide.update((on) => !on);
  }

  protected toggleWhitespace(): void {
    this.showWhitespace.update((on) => !on);
  }

  /** The button that was pressed disappears with this; the keyboard goes on where the list was or is. */
  protected toggleFileList(): void {
    this.fileListCollapsed.update((collapsed) => !collapsed);
    const id = this.fileListCollapsed()
      ? 'id-orvik-diff-clickable-expand-filelist'
      : 'id-orvik-diff-clickable-toggle-filelist';
    afterNextRender(() => document.getElementById(id)?.focus(), { injector: this.injector });
  }

  protected moveInList(event: KeyboardEvent): void {
    const selected = this.selectedFile();
    const from = selected ? this.files.indexOf(selected) : -1;
    const page = { PageDown: PAGE, PageUp: -PAGE }[event.key];
    const index = page
      ? Math.max(0, Math.min(from + page, this.files.length - 1))
      : placeAfterKey(event.key, from, this.files.length);
    if (index === undefined) return;
    consume(event);
    this.selectRow(this.files[index]!);
    const row = this.list()!.nativeElement.children[index] as HTMLElement;
    row.focus();
    row.scrollIntoView({ block: 'nearest' });
  }

  protected cancel(): void {
    this.dialogRef.close({ cancelled: true });
  }
}
