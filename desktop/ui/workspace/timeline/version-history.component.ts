import { CdkVirtualScrollViewport, ScrollingModule } from '@angular/cdk/scrolling';
import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  signal,
  viewChild,
  viewChildren,
} from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerChevronRight } from '@ng-icons/tabler-icons';
import type { VersionSummary } from '../../backend/index.ts';
import { consume, FollowSizeDirective, isTypingInField } from '../../core/index.ts';
import { placeAfterKey, showRow } from '../../widgets/index.ts';
import { rowHeight, topsOf, VERSION_ROW_HEIGHT } from './row-heights.ts';
import { RowTopsDirective } from './row-tops.directive.ts';
import { stretched } from './version-graph.ts';
import { VersionHistoryState } from './version-history-state.ts';
import { VersionExchanges } from './version-exchanges.ts';
import { VersionRowComponent } from './version-row.component.ts';

/** The space behind the buttons of a row, in pixels. */
const ROW_END = 4;

/** The versions of the workspace, with their graph laid over them. */
@Component({
  selector: 'timeline-version-history',
  imports: [FollowSizeDirective, NgIcon, RowTopsDirective, ScrollingModule, VersionRowComponent],
  viewProviders: [provideIcons({ tablerChevronRight })],
  templateUrl: './version-history.component.html',
  styleUrls: ['../../widgets/timeline/timeline-cards.css', './version-history.component.css'],
})
export class VersionHistoryComponent {
  private readonly sanitizer = inject(DomSanitizer);
  protected readonly history = inject(VersionHistoryState);
  protected readonly exchanges = inject(VersionExchanges);
  protected readonly trackByHash = (_index: number, { hash }: VersionSummary): string => hash;

  private readonly rows = viewChild.required<ElementRef<HTMLElement>>('rows');
  private readonly viewport = viewChild.required(CdkVirtualScrollViewport);
  private readonly drawnRows = viewChildren(VersionRowComponent);
  /** Where the keyboard stands, by hash: versions come and go above it. */
  private readonly cursor = signal('');
  protected readonly currentIndex = computed(() =>
    Math.max(
      0,
      this.history.versions().findIndex(({ hash }) => hash === this.cursor()),
    ),
  );

  private readonly width = signal(0);
  protected readonly heights = computed(() =>
    this.history.versions().map(({ hash }, row) => {
      const changes = this.exchanges.of(hash).map((exchange) => exchange.getChange());
      return rowHeight(changes, this.width() - this.history.indentOf(row) - ROW_END);
    }),
  );
  protected readonly tops = computed(() => topsOf(this.heights()));
  private readonly markup = computed(() => {
    const graph = this.history.graph();
    return graph ? stretched(graph, this.heights().slice(this.history.firstDrawnRow())) : '';
  });
  /** It has been cleaned where it was read. */
  protected readonly picture = computed(() => this.sanitizer.bypassSecurityTrustHtml(this.markup()));

  constructor() {
    const destroyRef = inject(DestroyRef);
    afterNextRender(() => {
      const element = this.rows().nativeElement;
      const observer = new ResizeObserver(() => this.width.set(element.clientWidth));
      observer.observe(element);
      destroyRef.onDestroy(() => observer.disconnect());
    });
  }

  /** The whole history is one stop of the Tab key. Up and down lead from row to row, left and right to their buttons. */
  protected onKey(event: KeyboardEvent): void {
    if (isTypingInField(event)) return;
    const row = this.currentRow();
    const buttons = row?.buttons() ?? [];
    const column = buttons.indexOf(event.target as HTMLButtonElement);
    const act = {
      ArrowRight: () => buttons[column + 1]?.focus(),
      ArrowLeft: () => (buttons[column - 1] ?? this.rows().nativeElement).focus(),
      F2: () => void row?.rename(),
      // On a button it means that button.
      Enter: column < 0 ? () => row?.browseVersion() : undefined,
    }[event.key];
    const place = placeAfterKey(event.key, this.currentIndex(), this.history.versions().length);
    if (!act && place === undefined) return;
    consume(event);
    if (act) act();
    else this.goTo(place!, column);
  }

  private goTo(place: number, column: number): void {
    this.cursor.set(this.history.versions()[place]!.hash);
    this.showCurrentRow();
    const next = column < 0 ? undefined : this.currentRow()?.buttons();
    (next?.[Math.min(column, next.length - 1)] ?? this.rows().nativeElement).focus({ preventScroll: true });
  }

  /** A row that a click has chosen is where the keyboard goes on. */
  protected standOn({ hash }: VersionSummary): void {
    this.cursor.set(hash);
  }

  /** Brings the current row into view, and lets readers say which it is while the history itself has the focus. */
  protected showCurrentRow(): void {
    // Of a tall row, as much as others have.
    showRow(this.viewport(), this.tops()[this.currentIndex()]! / VERSION_ROW_HEIGHT, VERSION_ROW_HEIGHT);
    this.rows().nativeElement.ariaActiveDescendantElement = this.currentRow()?.element ?? null;
  }

  protected showMenuOfCurrentRow(event: MouseEvent): void {
    const row = this.currentRow();
    const { left, bottom } = row?.element.getBoundingClientRect() ?? { left: 0, bottom: 0 };
    row?.showVersionContextMenu(event, { clientX: left + row.indent(), clientY: bottom });
  }

  private currentRow(): VersionRowComponent | undefined {
    const hash = this.history.versions()[this.currentIndex()]?.hash;
    return this.drawnRows().find((row) => row.version().hash === hash);
  }
}
