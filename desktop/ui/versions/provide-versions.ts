import type { Provider } from '@angular/core';
import { provideCommandContributor, provideStateContributor, VersionViewSelection } from '../core/index.ts';
import { WorkspaceListing } from '../widgets/index.ts';
import { provideExperiments } from './experiments/provide-experiments.ts';
import { OvkWorkspaceUIFlowService } from './flows/ovk-workspace-ui-flow.service.ts';
import { OvkWorkspaceService } from './store/ovk-workspace.service.ts';
import { WorkspaceStateContributor } from './store/workspace-state.ts';
import { VersionViewStateService } from './version-view/version-view-state.service.ts';

/** Local versions and experiments. */
export const provideVersions = (): Provider => [
  provideCommandContributor(OvkWorkspaceUIFlowService),
  provideStateContributor(WorkspaceStateContributor),
  { provide: WorkspaceListing, useExisting: OvkWorkspaceService },
  { provide: VersionViewSelection, useExisting: VersionViewStateService },
  provideExperiments(),
];
