import type { Provider } from '@angular/core';
import { provideWorkspaceView, WorkspaceView } from '../../core/index.ts';

/** The history of a workspace's server, as a view of the workspace. */
export const provideSubmitted = (): Provider =>
  provideWorkspaceView(WorkspaceView.SubmittedChanges, () =>
    import('./submitted-changes.component.ts').then((module) => module.SubmittedChangesComponent),
  );
