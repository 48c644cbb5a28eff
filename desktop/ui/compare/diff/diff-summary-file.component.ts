import {
  afterNextRender,
  Component,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerChevronRight } from '@ng-icons/tabler-icons';
import { errorToMessage } from '../../backend/index.ts';
import { type DiffEditor, DiffEditors, SCROLL_BARS, whitespaceOptions } from '../editor/diff-editor.ts';
import { countChangedLines } from './changed-lines.ts';
import { type FetchContent, judgeContent } from './diff-content.ts';
import { DiffPillComponent } from './diff-pill.component.ts';
import type { DiffModalFile } from './diff-sources.ts';
import { FilePathComponent } from '../../widgets/index.ts';

const MIN_BLOCK_HEIGHT = 40;
const MAX_BLOCK_HEIGHT = 600;
/** How far outside the visible part a file is made ready. */
const READY_MARGIN = '400px 0px';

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
          <div #body></div>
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

  private texts = { left: '', right: '' };
  private editor: DiffEditor | undefined;
  private pendingFrame = 0;
  private isDestroyed = false;

  constructor() {
    const watcher = new IntersectionObserver(
      ([entry]) => {
        if (!entry?.isIntersecting) return;
        watcher.disconnect();
        void this.load();
      },
      // The second margin counts inside the list that scrolls.
      { rootMargin: READY_MARGIN, scrollMargin: READY_MARGIN } as IntersectionObserverInit,
    );
    afterNextRender(() => watcher.observe(this.host.nativeElement));

    // The body comes and goes with the block's folding.
    effect((onCleanup) => {
      const body = this.body()?.nativeElement;
      if (!body) return;
      void this.createEditor(body);
      const widths = new ResizeObserver(() => this.applyAutoHeight());
      widths.observe(body);
      onCleanup(() => {
        widths.disconnect();
        this.disposeEditor();
      });
    });
    effect(() => {
      this.editor?.setOptions({ renderSideBySide: this.sideBySide(), wordWrap: 'on' });
      this.scheduleAutoHeight();
    });
    effect(() => this.editor?.setOptions(whitespaceOptions(this.showWhitespace())));

    inject(DestroyRef).onDestroy(() => {
      this.isDestroyed = true;
      watcher.disconnect();
      this.disposeEditor();
    });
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

  private async createEditor(body: HTMLElement): Promise<void> {
    const { editors } = this;
    try {
      const editor = await editors.create(body, {
        renderSideBySide: this.sideBySide(),
        automaticLayout: false,
        wordWrap: 'on',
        ...whitespaceOptions(this.showWhitespace()),
        hideUnchangedRegions: { enabled: true, contextLineCount: 3, minimumLineCount: 3, revealLineCount: 20 },
        // At its end an editor hands the wheel on to the list.
        scrollbar: { ...SCROLL_BARS, horizontal: 'hidden', alwaysConsumeMouseWheel: false },
        renderOverviewRuler: false,
      });
      if (this.isDestroyed || body !== this.body()?.nativeElement) return editor.dispose();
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
    this.editor.layout(body.clientWidth, height);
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
