import type { Provider } from '@angular/core';
import { provideWorkspaceView, WorkspaceView } from '../../core/index.ts';

/** Work that is parked on the server, as a view of a workspace. */
export const provideShelves = (): Provider =>
  provideWorkspaceView(WorkspaceView.Shelves, () =>
    import('./shelves-view.component.ts').then((module) => module.ShelvesViewComponent),
  );
