import { inject, Injectable } from '@angular/core';
import { type Observable, Subject } from 'rxjs';
import { WorkdirValue } from '../workdir-value.ts';
import { BackwardsForwardsService } from './backwards-forwards.service.ts';

/** The views of a workspace. */
export const WorkspaceView = {
  LocalVersions: 0,
  Shelves: 1,
  SubmittedChanges: 2,
  Agents: 3,
  Experiments: 4,
  Streams: 5,
} as const;
export type WorkspaceView = (typeof WorkspaceView)[keyof typeof WorkspaceView];

/** What calling programs call the views. */
export const WORKSPACE_VIEW_KEYS = {
  [WorkspaceView.LocalVersions]: 'localVersions',
  [WorkspaceView.Shelves]: 'shelves',
  [WorkspaceView.SubmittedChanges]: 'submittedChanges',
  [WorkspaceView.Agents]: 'agents',
  [WorkspaceView.Experiments]: 'experiments',
  [WorkspaceView.Streams]: 'streams',
} as const;

export const WORKSPACE_VIEW_KEY_LIST: readonly string[] = Object.values(WORKSPACE_VIEW_KEYS);

export function parseWorkspaceView(key: string): WorkspaceView | undefined {
  return Object.values(WorkspaceView).find((view) => WORKSPACE_VIEW_KEYS[view] === key);
}

/** Changelists to bring into view, kept by workspace until the view that shows them asks. */
class FocusRequests {
  private readonly pending = new Map<string, string>();
  private readonly requested = new Subject<WorkdirValue<string>>();
  readonly onRequest$: Observable<WorkdirValue<string>> = this.requested;

  request(workdir: string, changelist: string): void {
    this.pending.set(workdir, changelist);
    this.requested.next(new WorkdirValue(workdir, changelist));
  }

  consume(workdir: string): string | undefined {
    const changelist = this.pending.get(workdir);
    this.pending.delete(workdir);
    return changelist;
  }
}

/**
 * Which view of each workspace is open. A view that shows already acts on a focus request when it is announced;
 * one that opens later takes it with the matching `consume…`.
 */
@Injectable({ providedIn: 'root' })
export class ProjectViewStateService {
  private readonly backwardsForwardsService = inject(BackwardsForwardsService);
  private readonly views = new Map<string, WorkspaceView>();
  private readonly shelfFocus = new FocusRequests();
  private readonly pendingClFocus = new FocusRequests();
  private readonly viewChanged = new Subject<WorkdirValue<WorkspaceView>>();

  readonly onChangeWorkspaceView$: Observable<WorkdirValue<WorkspaceView>> = this.viewChanged;
  readonly onFocusShelfRequest$ = this.shelfFocus.onRequest$;
  readonly onFocusPendingClRequest$ = this.pendingClFocus.onRequest$;

  getWorkspaceView(workdir: string): WorkspaceView {
    const view = this.peekWorkspaceView(workdir);
    this.views.set(workdir, view);
    return view;
  }

  /** The same answer, without remembering the workspace. */
  peekWorkspaceView(workdir: string): WorkspaceView {
    return this.views.get(workdir) ?? WorkspaceView.LocalVersions;
  }

  setWorkspaceView(workdir: string, view: WorkspaceView): void {
    const previous = this.getWorkspaceView(workdir);
    if (view === previous) return;
    const show = (shown: WorkspaceView) => () => {
      this.views.set(workdir, shown);
      this.viewChanged.next(new WorkdirValue(workdir, shown));
      return Promise.resolve();
    };
    this.backwardsForwardsService.stack(show(previous), show(view));
    void show(view)();
  }

  requestFocusShelf(workdir: string, changelist: string): void {
    this.shelfFocus.request(workdir, changelist);
  }

  consumePendingFocusShelf(workdir: string): string | undefined {
    return this.shelfFocus.consume(workdir);
  }

  requestFocusPendingCl(workdir: string, changelist: string): void {
    this.pendingClFocus.request(workdir, changelist);
  }

  consumePendingFocusPendingCl(workdir: string): string | undefined {
    return this.pendingClFocus.consume(workdir);
  }
}
