import { CdkVirtualScrollViewport, ScrollingModule, VIRTUAL_SCROLLABLE } from '@angular/cdk/scrolling';
import { Component, computed, inject, signal, viewChild } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerChevronRight } from '@ng-icons/tabler-icons';
import {
  ChangeViewStateService,
  CommandId,
  consume,
  FollowSizeDirective,
  hasPlatformModifier,
  joinPath,
  PopupMenuService,
  revealInFileManager,
  WorkspaceCommands,
} from '../../core/index.ts';
import { OvkWorkspaceService } from '../../versions/index.ts';
import { DropZoneComponent, offsetToShowRow, TimelineWorkspace } from '../../widgets/index.ts';
import type { NextVersionFile } from './changed-files.ts';
import { changedFilesMenu, currentChangesMenu } from './next-version-menus.ts';
import { NextVersionDrop } from './next-version-drop.ts';
import { NextVersionState } from './next-version-state.ts';
import { TimelineCommands } from './timeline-commands.ts';
import { LocalVersionsState } from './local-versions-state.ts';

const ROW_HEIGHT = 28;
const MAX_LIST_HEIGHT = 300;
/** More changes than this are mostly files that nobody meant to track. */
const MANY_CHANGES = 25_000;

const badges = {
  Added: { text: 'NEW', look: 'new' },
  Modified: { text: 'MOD', look: 'modified' },
  Deleted: { text: 'DEL', look: 'deleted' },
} as const;

/** What has changed since the last version, and the button that makes the next one of it. */
@Component({
  selector: 'timeline-next-version',
  imports: [DropZoneComponent, FollowSizeDirective, MatTooltip, NgIcon, ScrollingModule],
  // The list of files scrolls by itself, and not with the column.
  providers: [NextVersionDrop, { provide: VIRTUAL_SCROLLABLE, useValue: null }],
  viewProviders: [provideIcons({ tablerChevronRight })],
  templateUrl: './next-version.component.html',
  styleUrls: ['../../widgets/timeline/timeline-cards.css', './next-version.component.css'],
})
export class NextVersionComponent {
  private readonly popupMenuService = inject(PopupMenuService);
  private readonly changeViewStateService = inject(ChangeViewStateService);
  private readonly ovkWorkspaceService = inject(OvkWorkspaceService);
  private readonly workspace = inject(TimelineWorkspace);
  private readonly commands = inject(WorkspaceCommands);
  private readonly timelineCommands = inject(TimelineCommands);
  private readonly viewport = viewChild(CdkVirtualScrollViewport);
  protected readonly state = inject(LocalVersionsState);
  protected readonly next = inject(NextVersionState);
  protected readonly drop = inject(NextVersionDrop);

  protected readonly rowHeight = ROW_HEIGHT;
  protected readonly count = computed(() => this.next.files().length);
  protected readonly hasManyChanges = computed(() => this.count() > MANY_CHANGES);
  protected readonly listHeight = computed(() => Math.min(ROW_HEIGHT * this.count(), MAX_LIST_HEIGHT));
  protected readonly isStaging = computed(() => this.ovkWorkspaceService.isStageRunning(this.workspace.workdir()));
  /** Where the keyboard stands in the list. */
  private readonly cursor = signal('');
  protected readonly cursorIndex = computed(() => this.next.indexOf(this.cursor()));

  protected readonly trackByPath = (_index: number, { path }: NextVersionFile): string => path;
  protected readonly badgeOf = ({ status }: NextVersionFile) => badges[status];
  protected readonly folderOf = ({ path }: NextVersionFile): string => path.slice(0, path.lastIndexOf('/') + 1);
  protected readonly nameOf = ({ path }: NextVersionFile): string => path.slice(path.lastIndexOf('/') + 1);

  protected clickNextVersionFile(event: MouseEvent, file: NextVersionFile): void {
    event.stopPropagation();
    this.cursor.set(file.path);
    this.next.clickNextVersionFile(file, { extend: event.shiftKey, toggle: hasPlatformModifier(event) });
  }

  protected onListKey(event: KeyboardEvent): void {
    const last = this.count() - 1;
    const at = this.cursorIndex();
    const targets: Record<string, number> = {
      ArrowDown: Math.min(at + 1, last),
      ArrowUp: Math.max(at - 1, 0),
      Home: 0,
      End: last,
    };
    const file = this.next.files()[targets[event.key] ?? at];
    if (!file || !(event.key in targets || event.key === 'Enter')) return;
    event.preventDefault();
    if (event.key === 'Enter') return void this.next.revealFileInOrvik(file);
    this.cursor.set(file.path);
    if (event.shiftKey) this.next.clickNextVersionFile(file, { extend: true, toggle: false });
    else this.next.selectQuietly(file);
    this.scrollToCursor();
  }

  protected showFileContextMenu(event: MouseEvent, file: NextVersionFile | undefined): void {
    if (!file) return;
    consume(event);
    this.cursor.set(file.path);
    const diff = (paths: string[]): unknown => this.commands.run(CommandId.DiffNextVersion, { paths });
    const template = changedFilesMenu(this.next.menuTargets(file), {
      diff: this.canDiff() ? diff : undefined,
      discard: (paths) => this.discard(() => this.commands.run(CommandId.WorkspaceDiscardFileChanges, { paths })),
      reveal: (shown) => this.next.revealFileInOrvik(shown),
      revealInFileManager: ({ path }) => revealInFileManager(joinPath(this.workspace.workdir(), path)),
    });
    this.popupMenuService.open(template, event);
  }

  /** The header asks for a comparison of everything. Until there is one, the card's own menu opens here too. */
  protected showNextVersionContextMenu(event: MouseEvent): void {
    if (!this.canDiff()) return;
    consume(event);
    const click = (): unknown => this.commands.run(CommandId.DiffNextVersion);
    this.popupMenuService.open([{ label: 'Diff against Head…', enabled: this.next.hasChanges(), click }], event);
  }

  protected showCurrentChangesContextMenu(event: MouseEvent): void {
    consume(event);
    const head = this.ovkWorkspaceService.getHead(this.workspace.workdir());
    const canReconcile = this.commands.canRun(CommandId.ReconcileIncluded);
    const template = currentChangesMenu(head, {
      discardAll: () => this.discard(() => this.commands.run(CommandId.WorkspaceDiscardAllChanges)),
      reconcile: canReconcile ? () => this.timelineCommands.reconcileIncluded() : undefined,
    });
    this.popupMenuService.open(template, event);
  }

  protected stageAndCommit(event: Event): void {
    consume(event);
    void this.commands.run(CommandId.VersionCreate, { message: this.next.commitMessage() });
  }

  protected reviewIncludeTree(event: Event): void {
    consume(event);
    void this.commands.run(CommandId.WorkspaceIncludeTreeView);
  }

  private canDiff(): boolean {
    return this.commands.canRun(CommandId.DiffNextVersion);
  }

  /** Afterwards nothing may be left for the filter to show. */
  private discard(run: () => unknown): unknown {
    this.changeViewStateService.setFilterChangedFiles(false);
    return run();
  }

  private scrollToCursor(): void {
    const viewport = this.viewport();
    if (!viewport) return;
    const window = {
      rowHeight: ROW_HEIGHT,
      offset: viewport.measureScrollOffset(),
      height: viewport.getViewportSize() - ROW_HEIGHT,
    };
    const offset = offsetToShowRow(this.cursorIndex(), window);
    if (offset !== window.offset) viewport.scrollToOffset(offset);
  }
}
