import { inject, Injectable } from '@angular/core';
import { MatDialog } from '@angular/material/dialog';
import {
  AppBusyState,
  AppState,
  currentMessageSeq,
  DiskNavigationService,
  LoadingOverlayService,
  type StateContributor,
  type StateFields,
} from '../../core/index.ts';
import { OvkWorkspaceService } from '../../versions/index.ts';

const APP_STATE_NAMES: Readonly<Record<AppBusyState, string>> = {
  [AppBusyState.NOTHING]: 'nothing',
  [AppBusyState.LOADING]: 'loading',
  [AppBusyState.COMMITING]: 'commiting',
};

/** Whether the window is ready for the next command. */
@Injectable({ providedIn: 'root' })
export class StatusStateContributor implements StateContributor {
  private readonly dialog = inject(MatDialog);
  private readonly loadingOverlayService = inject(LoadingOverlayService);
  private readonly diskNavigationService = inject(DiskNavigationService);
  private readonly ovkWorkspaceService = inject(OvkWorkspaceService);

  readonly stateKey = 'app.status';
  readonly stateDescription =
    'Whether the application is busy, blocked on a dialog, or ready for the next command. Wait for busy to be false before acting.';
  readonly stateFields: StateFields<StatusStateContributor> = {
    busy: { type: 'boolean', doc: "Whether busyReasons isn't empty." },
    busyReasons: {
      type: 'string[]',
      doc: "What keeps the application busy: 'loading' or 'commiting', 'overlay', 'modal', and for the active workspace 'reload', 'status', 'stage', 'createVersion', 'restoreVersion', 'deleteVersion', 'squashVersion'.",
    },
    appState: { type: 'string', doc: 'The application-wide busy state: nothing | loading | commiting.' },
    modalOpen: { type: 'boolean', doc: 'Whether a dialog is open. Nothing continues behind it until it is closed.' },
    modalCount: { type: 'number', doc: 'How many dialogs are open.' },
    modalNames: {
      type: 'string[]',
      doc: 'Class names of the open dialogs, outermost first. A hint for people: optimized builds shorten the names, so branch on modalOpen.',
    },
    overlayVisible: { type: 'boolean', doc: 'Whether the loading overlay covers the window.' },
    overlayTitle: { type: 'string', doc: 'Title of the loading overlay, empty while it is hidden.' },
    overlayProgress: { type: 'number|null', doc: 'Progress from 0 to 1, null when unknown or hidden.' },
    overlayCancellable: { type: 'boolean', doc: 'Whether the overlay offers to cancel.' },
    activeWorkspacePath: { type: 'string', doc: 'Root of the workspace that is open, empty outside a workspace.' },
    userMessageSeq: {
      type: 'number',
      doc: 'The number of the next message to the user. Messages from this number on appeared after this snapshot.',
    },
  };

  getStateSnapshot() {
    const busyReasons = this.busyReasons();
    const overlay = this.loadingOverlayService.getStateSnapshot();
    const dialogs = this.dialog.openDialogs;
    return {
      busy: busyReasons.length > 0,
      busyReasons,
      appState: APP_STATE_NAMES[AppState.getAppState()],
      modalOpen: dialogs.length > 0,
      modalCount: dialogs.length,
      modalNames: dialogs.map((dialog) => classNameOf(dialog.componentInstance)),
      overlayVisible: overlay.visible,
      overlayTitle: overlay.visible ? overlay.title : '',
      overlayProgress: overlay.progress,
      overlayCancellable: overlay.cancelHandler !== null,
      activeWorkspacePath: this.diskNavigationService.getCurrentNavigation().workspacePath,
      userMessageSeq: currentMessageSeq(),
    };
  }

  private busyReasons(): string[] {
    const state = AppState.getAppState();
    const workdir = this.diskNavigationService.getCurrentNavigation().workspacePath;
    const store = workdir ? this.ovkWorkspaceService : null;
    const reasons: Record<string, boolean | undefined> = {
      [APP_STATE_NAMES[state]]: state !== AppBusyState.NOTHING,
      overlay: this.loadingOverlayService.getStateSnapshot().visible,
      modal: this.dialog.openDialogs.length > 0,
      reload: store?.loadingRepo(workdir),
      status: store?.loadingStatus(workdir),
      stage: store?.isStageRunning(workdir),
      createVersion: store?.isCreateVersionRunning(workdir),
      restoreVersion: store?.isRestoreVersionRunning(workdir),
      deleteVersion: store?.isDeleteVersionRunning(workdir),
      squashVersion: store?.isSquashVersionRunning(workdir),
    };
    return Object.keys(reasons).filter((reason) => reasons[reason]);
  }
}

/** The compiler puts an underscore before the names of decorated classes. */
function classNameOf(instance: unknown): string {
  const name = (instance as object | null)?.constructor.name.replace(/^_+/, '');
  return name || 'unknown';
}
