import { Component, computed, inject } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerChevronRight } from '@ng-icons/tabler-icons';
import {
  ChangeViewStateService,
  CommandId,
  consume,
  counted,
  joinPath,
  PopupMenuService,
  SystemServiceUiFlow,
  WorkspaceCommands,
} from '../../core/index.ts';
import { OvkWorkspaceService } from '../../versions/index.ts';
import { DropZoneComponent, type FileRow, FileRowsComponent, TimelineWorkspace } from '../../widgets/index.ts';
import { changedFilesMenu, currentChangesMenu } from './next-version-menus.ts';
import { NextVersionDrop } from './next-version-drop.ts';
import { NextVersionState } from './next-version-state.ts';
import { TimelineCommands } from './timeline-commands.ts';
import { LocalVersionsState } from './local-versions-state.ts';

/** More changes than this are mostly files that nobody meant to track. */
const MANY_CHANGES = 25_000;

/** What has changed since the last version, and the button that makes the next one of it. */
@Component({
  selector: 'timeline-next-version',
  imports: [DropZoneComponent, FileRowsComponent, MatTooltip, NgIcon],
  providers: [NextVersionDrop],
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
  private readonly system = inject(SystemServiceUiFlow);
  private readonly timelineCommands = inject(TimelineCommands);
  protected readonly state = inject(LocalVersionsState);
  protected readonly next = inject(NextVersionState);
  protected readonly drop = inject(NextVersionDrop);

  protected readonly counted = counted;
  protected readonly count = computed(() => this.next.files().length);
  protected readonly hasManyChanges = computed(() => this.count() > MANY_CHANGES);
  protected readonly isStaging = computed(() => this.ovkWorkspaceService.isStageRunning(this.workspace.workdir()));

  protected showFileContextMenu({ event, rows }: { event: MouseEvent; rows: FileRow[] }): void {
    const diff = (paths: string[]): unknown => this.commands.run(CommandId.DiffNextVersion, { paths });
    const template = changedFilesMenu(rows, {
      diff: this.canDiff() ? diff : undefined,
      discard: (paths) => this.discard(() => this.commands.run(CommandId.WorkspaceDiscardFileChanges, { paths })),
      reveal: (shown) => this.next.revealFileInOrvik(shown),
      revealInFileManager: ({ path }) => this.system.revealUIFlow(joinPath(this.workspace.workdir(), path)),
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
    if (this.isStaging()) return;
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
}
