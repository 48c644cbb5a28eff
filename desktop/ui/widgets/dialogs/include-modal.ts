import { CdkVirtualForOf, CdkVirtualScrollViewport, CdkFixedSizeVirtualScroll } from '@angular/cdk/scrolling';
import {
  afterEveryRender,
  afterNextRender,
  afterRenderEffect,
  Component,
  computed,
  ElementRef,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef, type MatDialog } from '@angular/material/dialog';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerChevronRight, tablerFolder } from '@ng-icons/tabler-icons';
import { isStatusDir, isStatusIgnored } from '../../backend/index.ts';
import { AppButtonComponent, DialogFrameComponent, getButtonOrder, openDialog } from '../../core/index.ts';
import { placeAfterKey } from '../grid-steps.ts';
import { WorkspaceListing } from '../needs.ts';
import { showRow } from '../scroll-into-view.ts';
import { IncludeTree, type IncludeEntry, type IncludeRow, type IncludeTreeNode } from './include-tree.ts';

export interface IncludeModalData {
  /** The workspace root. */
  workdir: string;
  title?: string;
  /** May carry simple markup. */
  descriptionHtml?: string;
  label?: string;
  /** Without it there is no button that accepts everything. */
  labelAll?: string;
  emptyMessage?: string;
  activePathspecsGlob?: string[];
  activePathspecsOne?: string[];
  excludePathspecsGlob?: string[];
  excludePathspecsOne?: string[];
}

export interface IncludeModalResult {
  proceed: boolean;
  pathspecsGlob: string[];
  pathspecsOne: string[];
}

const ITEM_HEIGHT_PX = 28;
const MIN_VIEWPORT_PX = 72;
const MAX_DIALOG_FRACTION = 0.92;
const FALLBACK_CHROME_PX = 300;
const EMPTY_STATE_ROWS = 7;
const VIEWPORT_BORDER_PX = 2;

@Component({
  selector: 'app-include-modal',
  imports: [
    AppButtonComponent,
    CdkFixedSizeVirtualScroll,
    CdkVirtualForOf,
    CdkVirtualScrollViewport,
    DialogFrameComponent,
    MatTooltip,
    NgIcon,
  ],
  viewProviders: [provideIcons({ phosphorCircleNotch, tablerChevronRight, tablerFolder })],
  host: { '(window:resize)': 'measure()' },
  templateUrl: './include-modal.component.html',
  styles: `
    #id-orvik-file-tree-modal-clickable-clear-all {
      align-self: start;
    }
    .list {
      flex: none;
      border: 1px solid var(--line-strong);
      border-radius: var(--round);
      background: var(--ground);
    }
    .row {
      display: flex;
      gap: var(--space-icon);
      align-items: center;
      height: 28px;
      padding-inline: var(--space-tight) var(--space);
    }
    .row:hover {
      background: var(--hover);
    }
    .row:focus-visible {
      outline-offset: -2px;
    }
    .toggle {
      display: grid;
      flex: none;
      place-items: center;
      width: 20px;
      height: 20px;
      padding: 0;
      color: var(--text-quiet);
    }
    [aria-expanded='true'] .chevron {
      rotate: 90deg;
    }
    .empty {
      display: grid;
      align-content: center;
      justify-items: center;
    }
    .empty > ng-icon {
      margin-bottom: var(--space);
    }
  `,
})
export class IncludeModalComponent {
  protected readonly data = inject<IncludeModalData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, IncludeModalResult>>(MatDialogRef);
  private readonly listing = inject(WorkspaceListing);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly viewport = viewChild(CdkVirtualScrollViewport);

  private readonly tree = new IncludeTree(this.data);
  protected readonly visibleNodes = signal<IncludeRow[]>([]);
  protected readonly loadingRoot = signal(true);
  /** To choose nothing is a choice only where something was chosen before. */
  private readonly hadChoice = !!(this.data.activePathspecsGlob?.length || this.data.activePathspecsOne?.length);
  protected readonly hasChoice = signal(false);
  /** Position of the row that the Tab key reaches. */
  protected readonly current = signal(0);
  private focusWanted = false;
  private readonly chromePx = signal(FALLBACK_CHROME_PX);
  private readonly windowHeight = signal(window.innerHeight);
  protected readonly acceptAllOrder = getButtonOrder('cancel');
  protected readonly acceptOrder = getButtonOrder('ok');

  /** A row that stays keeps its element, and with it the keyboard. */
  protected readonly nodeOf = (_index: number, row: IncludeRow): IncludeTreeNode => row.node;

  protected readonly viewportHeight = computed(() => {
    const rows = this.loadingRoot() ? 1 : this.visibleNodes().length || EMPTY_STATE_ROWS;
    const room = Math.max(this.windowHeight() * MAX_DIALOG_FRACTION - this.chromePx(), MIN_VIEWPORT_PX);
    return Math.floor(Math.min(rows * ITEM_HEIGHT_PX + VIEWPORT_BORDER_PX, room));
  });

  constructor() {
    afterNextRender(() => this.measure());
    afterEveryRender(() => this.giveFocus());
    afterRenderEffect(() => {
      this.viewportHeight();
      this.viewport()?.checkViewportSize();
    });
    void this.loadChildren();
  }

  protected measure(): void {
    const surface = this.element.closest<HTMLElement>('.mat-mdc-dialog-surface');
    const list = this.element.querySelector<HTMLElement>('.list');
    this.windowHeight.set(window.innerHeight);
    if (!surface || !list) return;
    // In a low window a part of the dialog is scrolled out of sight.
    const { scrollHeight, clientHeight } = list.parentElement!;
    this.chromePx.set(surface.offsetHeight + scrollHeight - clientHeight - list.offsetHeight);
  }

  protected async toggle(node: IncludeTreeNode): Promise<void> {
    if (!node.isDir || node.isLoading) return;
    node.expanded = !node.expanded;
    this.refreshVisible();
    if (node.expanded && !node.hasLoadedChildren) await this.loadChildren(node);
  }

  protected onCheck(node: IncludeTreeNode, checked: boolean): void {
    this.tree.check(node, checked);
    this.refreshVisible();
  }

  protected clearAll(): void {
    this.tree.clear();
    this.data.activePathspecsGlob = [];
    this.data.activePathspecsOne = [];
    this.data.excludePathspecsGlob = [];
    this.data.excludePathspecsOne = [];
    this.refreshVisible();
  }

  protected confirm(): void {
    const [pathspecsGlob, pathspecsOne] = [this.tree.pathspecsGlob(), this.tree.pathspecsOne()];
    this.dialogRef.close({ proceed: true, pathspecsGlob, pathspecsOne });
  }

  protected confirmAll(): void {
    this.dialogRef.close({ proceed: true, pathspecsGlob: ['*'], pathspecsOne: ['.'] });
  }

  protected cancel(): void {
    this.dialogRef.close({ proceed: false, pathspecsGlob: [], pathspecsOne: [] });
  }

  /** The arrow keys walk the tree as in any file manager; the space bar ticks. */
  protected keydown(event: KeyboardEvent, { node }: IncludeRow, index: number): void {
    if (event.target !== event.currentTarget) return;
    const place = placeAfterKey(event.key, index, this.visibleNodes().length);
    if (place !== undefined) this.moveTo(place);
    else if (event.key === 'ArrowRight' && !node.expanded) void this.toggle(node);
    else if (event.key === 'ArrowRight') this.moveTo(index + 1);
    else if (event.key === 'ArrowLeft' && node.expanded) void this.toggle(node);
    else if (event.key === 'ArrowLeft') this.moveTo(this.visibleNodes().findIndex((row) => row.node === node.parent));
    else if (event.key === ' ') this.onCheck(node, !node.checked);
    else if (event.key === 'Enter') void this.toggle(node);
    else return;
    event.preventDefault();
  }

  private moveTo(index: number): void {
    const viewport = this.viewport();
    if (!viewport || !this.visibleNodes()[index]) return;
    this.current.set(index);
    showRow(viewport, index, ITEM_HEIGHT_PX);
    this.focusWanted = true;
    // At once where it can be: who types fast may be somewhere else by the next frame.
    this.giveFocus();
  }

  /** A row beyond the old edge is drawn some frames later; only then can it take the keyboard. */
  private giveFocus(): void {
    const row = this.focusWanted && this.element.querySelector<HTMLElement>(`[data-row="${this.current()}"]`);
    if (!row) return;
    this.focusWanted = false;
    row.focus();
  }

  private async loadChildren(node?: IncludeTreeNode): Promise<void> {
    if (node) node.isLoading = true;
    this.refreshVisible();
    const entries = await this.fetchEntriesForPath(node?.path ?? '.');
    this.tree.load(entries ?? [], node);
    if (!node) this.tree.rootIsUnknown = !entries;
    if (node) node.isLoading = false;
    this.loadingRoot.set(false);
    this.refreshVisible();
  }

  private async fetchEntriesForPath(path: string): Promise<IncludeEntry[] | undefined> {
    try {
      const status = await this.listing.oneOffStatus(this.data.workdir, true, path);
      return [...status.getStatusesMap()]
        .filter(([entryPath, entry]) => entryPath !== path && !isStatusIgnored(entry))
        .map(([entryPath, entry]) => ({ path: entryPath, isDir: isStatusDir(entry) }));
    } catch (error) {
      console.error(`Could not list "${path}":`, error);
      return undefined;
    }
  }

  private refreshVisible(): void {
    this.visibleNodes.set(this.tree.rows());
    this.hasChoice.set(!this.loadingRoot() && (this.hadChoice || this.tree.pathspecsOne().length > 0));
  }
}

/** Lets the user choose what the local store tracks; resolves with nothing when the dialog was dismissed. */
export function openIncludeModal(dialog: MatDialog, data: IncludeModalData): Promise<IncludeModalResult | undefined> {
  return openDialog(dialog, IncludeModalComponent, data, { panelClass: 'ovk-include-modal' });
}
