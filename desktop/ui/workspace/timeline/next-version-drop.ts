import { computed, inject, Injectable, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import {
  AppState,
  CommandId,
  consume,
  DragAction,
  DragSource,
  isFileDrag,
  staysInside,
  WorkspaceCommands,
} from '../../core/index.ts';
import { extractDraggedPaths, pathsInWorkspace, TimelineWorkspace } from '../../widgets/index.ts';

const NEXT_VERSION_ACCEPTS = [DragAction.Track];

/** Tracks the files that are dropped on the next version. */
@Injectable()
export class NextVersionDrop {
  private readonly workspace = inject(TimelineWorkspace);
  private readonly commands = inject(WorkspaceCommands);
  private readonly payload = toSignal(AppState.getDragPayloadSubject(), { requireSync: true });

  readonly dragOverChanges = signal(false);
  /** Whether a drop here would do something. */
  readonly isOffered = computed(
    () => this.dragOverChanges() || (this.payload() && AppState.getDragMatchingAction(NEXT_VERSION_ACCEPTS)) !== null,
  );

  onDragOverChanges(event: DragEvent): void {
    if (!isFileDrag(event)) return;
    consume(event);
    this.dragOverChanges.set(true);
  }

  onDragLeaveChanges(event: DragEvent): void {
    if (staysInside(event)) return;
    event.stopPropagation();
    this.dragOverChanges.set(false);
  }

  async onDropOnChanges(event: DragEvent): Promise<void> {
    consume(event);
    this.dragOverChanges.set(false);
    const payload = AppState.getDragPayload();
    AppState.endDrag();
    const dropped = payload?.origin === DragSource.ChangeviewFile ? payload.paths : await extractDraggedPaths(event);
    const paths = pathsInWorkspace(this.workspace.workdir(), dropped);
    if (paths.length) await this.commands.run(CommandId.WorkspaceIncludeFiles, { paths });
  }
}
