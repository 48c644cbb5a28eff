import {
  afterNextRender,
  Component,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerChevronRight } from '@ng-icons/tabler-icons';
import { errorToMessage } from '../../backend/index.ts';
import { type DiffEditor, DiffEditors, whitespaceOptions } from '../editor/diff-editor.ts';
import { readingOptions } from '../editor/reading-options.ts';
import { countChangedLines } from './changed-lines.ts';
import { type FetchContent, judgeContent } from './diff-content.ts';
import { DiffPillComponent } from './diff-pill.component.ts';
import type { DiffModalFile } from './diff-sources.ts';
import { FilePathComponent } from '../../widgets/index.ts';

const MIN_BLOCK_HEIGHT = 40;
const MAX_BLOCK_HEIGHT = 600;
/** How far outside the visible part a file is made ready, and how far it keeps its editor. */
const READY_MARGIN = '400px 0px';
const KEPT_MARGIN = '3000px 0px';

/** Watches an element come into the visible part of the window, or leave it; the margin counts inside lists too. */
function watch(element: Element, margin: string, tell: (isInside: boolean) => void): () => void {
  const options = { rootMargin: margin, scrollMargin: margin } as IntersectionObserverInit;
  const observer = new IntersectionObserver((entries) => tell(entries.at(-1)!.isIntersecting), options);
  observer.observe(element);
  return () => observer.disconnect();
}

type SummaryStatus = 'pending' | 'loading' | 'fetch-failed' | 'image' | 'binary' | 'too-large' | 'empty' | 'text';

/** One file of the summary: its name, how much has changed, and the changed lines with a few around them. */
@Component({
  selector: 'app-diff-summary-file',
  imports: [DiffPillComponent, FilePathComponent, NgIcon],
  viewProviders: [provideIcons({ phosphorCircleNotch, tablerChevronRight })],
  template: `
    <button
      type="button"
      class="card-head"
      [id]="'id-orvik-diff-clickable-summary-file-' + index()"
      [attr.aria-expanded]="expanded()"
      (click)="toggleExpanded()"
    >
      <ng-icon class="icon small chevron" name="tablerChevronRight" />
      <orvik-diff-pill [action]="file().action" />
      <orvik-file-path [path]="file().displayPath" />
      @if (statusMessage()) {
        <em class="summary-status">{{ statusMessage() }}</em>
      }
      @if (counts(); as known) {
        <span class="counts" [id]="'id-orvik-diff-comparable-summary-counts-' + index()"
          ><span class="inserted">+{{ known.added }}</span><span class="removed">−{{ known.removed }}</span></span
        >
      }
    </button>
    @if (expanded()) {
      @switch (status()) {
        @case ('loading') {
          <p class="compare-state" role="status">
            <ng-icon class="icon spinner" name="phosphorCircleNotch" />
            Loading…
          </p>
        }
        @case ('fetch-failed') {
          <p class="compare-state failed" role="alert">{{ statusMessage() }}</p>
        }
        @case ('text') {
          <div #body class="body"></div>
        }
      }
    }
  `,
  styleUrl: './diff-summary-file.component.css',
})
export class DiffSummaryFileComponent {
  readonly file = input.required<DiffModalFile>();
  readonly fetchContent = input.required<FetchContent>();
  readonly sideBySide = input(false);
  readonly showWhitespace = input(false);
  readonly index = input.required<number>();

  private readonly editors = inject(DiffEditors);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly body = viewChild<ElementRef<HTMLElement>>('body');

  protected readonly status = signal<SummaryStatus>('pending');
  protected readonly statusMessage = signal('');
  protected readonly counts = signal<{ added: number; removed: number } | undefined>(undefined);
  protected readonly expanded = signal(true);

  private readonly isNear = signal(false);
  private texts = { left: '', right: '' };
  private editor: DiffEditor | undefined;
  private pendingFrame = 0;
  /** As the page last told it. Asking for it would lay everything out anew each time. */
  private width = 0;

  constructor() {
    const destroyRef = inject(DestroyRef);
    afterNextRender(() => {
      const host = this.host.nativeElement;
      const ends = [
        watch(host, READY_MARGIN, (isInside) => isInside && this.arrive()),
        watch(host, KEPT_MARGIN, (isInside) => isInside || this.isNear.set(false)),
      ];
      destroyRef.onDestroy(() => ends.forEach((end) => end()));
    });

    // The body comes and goes with the block's folding. Far away it keeps its height, but no editor.
    effect((onCleanup) => {
      const body = this.body()?.nativeElement;
      if (!body || !this.isNear()) return;
      let isWanted = true;
      untracked(() => void this.createEditor(body, () => isWanted));
      const widths = new ResizeObserver(([entry]) => {
        this.width = entry!.contentRect.width;
        this.applyAutoHeight();
      });
      widths.observe(body);
      onCleanup(() => {
        isWanted = false;
        widths.disconnect();
        this.disposeEditor();
      });
    });
    effect(() => {
      const options = { renderSideBySide: this.sideBySide(), ...whitespaceOptions(this.showWhitespace()) };
      this.editor?.setOptions({ ...options, wordWrap: 'on' });
      this.scheduleAutoHeight();
    });
  }

  private arrive(): void {
    this.isNear.set(true);
    if (this.status() === 'pending') void this.load();
  }

  private async load(): Promise<void> {
    this.status.set('loading');
    const content = await this.fetchContent()(this.file());
    const judged = judgeContent(this.file(), content);
    switch (judged.kind) {
      case 'failed':
        return this.end('fetch-failed', judged.error);
      case 'binary':
        return judged.mimeType
          ? this.end('image', 'Image — not shown in summary')
          : this.end('binary', 'Binary — not shown');
      case 'too-large':
        return this.end('too-large', 'File too large to preview');
      case 'text':
        if (judged.left === judged.right) return this.end('empty', 'No textual changes');
        this.texts = judged;
        return this.end('text', '');
    }
  }

  private end(status: SummaryStatus, message: string): void {
    this.status.set(status);
    this.statusMessage.set(message);
  }

  private async createEditor(body: HTMLElement, isWanted: () => boolean): Promise<void> {
    try {
      const editor = await this.editors.create(body, {
        renderSideBySide: this.sideBySide(),
        automaticLayout: false,
        // A block is too low for what would pop up in it.
        hover: { enabled: 'off' },
        dimension: { width: this.width, height: MIN_BLOCK_HEIGHT },
        originalAriaLabel: this.file().leftLabel,
        modifiedAriaLabel: this.file().rightLabel,
        wordWrap: 'on',
        ...whitespaceOptions(this.showWhitespace()),
        hideUnchangedRegions: { enabled: true, contextLineCount: 3, minimumLineCount: 3, revealLineCount: 20 },
        // At its end an editor hands the wheel on to the list.
        scrollbar: { ...readingOptions.scrollbar, horizontal: 'hidden', alwaysConsumeMouseWheel: false },
        renderOverviewRuler: false,
      });
      if (!isWanted()) return editor.dispose();
      this.editor = editor;
      const addressOf = (side: string): string =>
        `inmemory://diffsummary/${side}/${this.index()}/${encodeURIComponent(this.file().displayPath)}`;
      editor.onCompared(() => {
        this.counts.set(countChangedLines(editor.lineChanges, this.texts));
        this.scheduleAutoHeight();
      });
      editor.onResized(() => this.applyAutoHeight());
      editor.show(
        { text: this.texts.left, address: addressOf('left') },
        { text: this.texts.right, address: addressOf('right') },
      );
      this.scheduleAutoHeight();
    } catch (error) {
      this.end('fetch-failed', errorToMessage(error));
    }
  }

  private scheduleAutoHeight(): void {
    if (this.pendingFrame || !this.editor) return;
    this.pendingFrame = requestAnimationFrame(() => {
      this.pendingFrame = 0;
      this.applyAutoHeight();
    });
  }

  private applyAutoHeight(): void {
    const body = this.body()?.nativeElement;
    if (!this.editor || !body) return;
    const height = Math.max(MIN_BLOCK_HEIGHT, Math.min(this.editor.contentHeight, MAX_BLOCK_HEIGHT));
    body.style.height = `${height}px`;
    this.editor.layout(this.width, height);
  }

  protected toggleExpanded(): void {
    this.expanded.update((expanded) => !expanded);
  }

  private disposeEditor(): void {
    cancelAnimationFrame(this.pendingFrame);
    this.pendingFrame = 0;
    this.editor?.dispose();
    this.editor = undefined;
  }
}
