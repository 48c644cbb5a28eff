import type { Provider } from '@angular/core';
import { provideCommandContributor, provideStateContributor } from '../core/index.ts';
import { EnvInspectorUIFlowService } from './dialogs/env-inspector-ui-flow.service.ts';
import { StatusStateContributor } from './root/status-state.ts';

/** What the frame of a window brings by itself. */
export const provideShell = (): Provider => [
  provideCommandContributor(EnvInspectorUIFlowService),
  provideStateContributor(StatusStateContributor),
];
