import type { Provider } from '@angular/core';
import { provideCommandContributor, provideWorkspaceView, WorkspaceView } from '../../core/index.ts';
import { ExperimentsUIFlowService } from './experiments-ui-flow.service.ts';

/** The commands of experiments, and their view of a workspace. */
export const provideExperiments = (): Provider => [
  provideCommandContributor(ExperimentsUIFlowService),
  provideWorkspaceView(WorkspaceView.Experiments, () =>
    import('./experiment-view.component.ts').then((module) => module.ExperimentViewComponent),
  ),
];
