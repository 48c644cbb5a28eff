import { isAuthenticated } from '../connection/index.ts';
import { ConnectionState, WorkspaceView } from '../core/index.ts';

/** What decides which views of a workspace can be shown. */
export interface ViewConditions {
  connection: ConnectionState;
  /** The folder belongs to a client workspace of a server, or did. */
  isXQWorkspace: boolean;
  agentsEnabled: boolean;
  /** Views that exist besides "Local Versions". */
  available: readonly WorkspaceView[];
}

export const WORKSPACE_VIEW_LABELS: Readonly<Partial<Record<WorkspaceView, string>>> = {
  [WorkspaceView.LocalVersions]: 'Local Versions',
  [WorkspaceView.Shelves]: 'Shelves',
  [WorkspaceView.SubmittedChanges]: 'Submitted Changes',
  [WorkspaceView.Agents]: 'Agents',
};

function isShown(view: WorkspaceView, conditions: ViewConditions): boolean {
  const { connection, isXQWorkspace, agentsEnabled, available } = conditions;
  if (view === WorkspaceView.LocalVersions) return true;
  if (!available.includes(view)) return false;
  if (view === WorkspaceView.Experiments) return true;
  // It leads on when the folder was moved, or its client workspace is gone.
  if (view === WorkspaceView.SubmittedChanges && isXQWorkspace && isAuthenticated(connection)) return true;
  return connection === ConnectionState.ConnectedAndAuthenticated && (view !== WorkspaceView.Agents || agentsEnabled);
}

/** The view that shows. The chosen one is not forgotten: it comes back once the user is signed in again. */
export function getActiveWorkspaceView(chosen: WorkspaceView, conditions: ViewConditions): WorkspaceView {
  return isShown(chosen, conditions) ? chosen : WorkspaceView.LocalVersions;
}

/** The tabs, in their order. */
export function getWorkspaceViewOrder(conditions: ViewConditions): WorkspaceView[] {
  const { LocalVersions, Shelves, SubmittedChanges, Agents } = WorkspaceView;
  return [LocalVersions, Shelves, SubmittedChanges, Agents].filter((view) => isShown(view, conditions));
}
