import type { Provider } from '@angular/core';
import { provideStateContributor } from '../core/index.ts';
import { CreateWorkspaceFlow } from '../widgets/index.ts';
import { CreateWorkspaceState } from './create-workspace-state.ts';
import { CreateWorkspaceUIFlowService } from './create-workspace-ui-flow.service.ts';

/** The way from "Create..." to an open folder. */
export const provideCreateWorkspace = (): Provider => [
  provideStateContributor(CreateWorkspaceState),
  { provide: CreateWorkspaceFlow, useExisting: CreateWorkspaceUIFlowService },
];
