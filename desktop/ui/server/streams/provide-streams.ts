import type { Provider } from '@angular/core';
import { provideCommandContributor, provideWorkspaceView, WorkspaceView } from '../../core/index.ts';
import { StreamsUIFlowService } from './streams-flow.service.ts';

/** Streams, their flows and their view of a workspace. */
export const provideStreams = (): Provider => [
  provideCommandContributor(StreamsUIFlowService),
  provideWorkspaceView(WorkspaceView.Streams, () =>
    import('./streams-view.component.ts').then((module) => module.StreamsViewComponent),
  ),
];
