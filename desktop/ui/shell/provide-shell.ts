import type { Provider } from '@angular/core';
import { RecentWorkspaces } from '../ai/index.ts';
import { provideCommandContributor, provideStateContributor } from '../core/index.ts';
import { EnvInspectorUIFlowService } from './dialogs/env-inspector-ui-flow.service.ts';
import { StatusStateContributor } from './root/status-state.ts';
import { WorkspacesService } from './workspaces.service.ts';

/** What the frame of a window brings by itself. */
export const provideShell = (): Provider => [
  provideCommandContributor(EnvInspectorUIFlowService),
  provideStateContributor(StatusStateContributor),
  { provide: RecentWorkspaces, useExisting: WorkspacesService },
];
