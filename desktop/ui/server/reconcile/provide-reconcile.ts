import type { Provider } from '@angular/core';
import { provideCommandContributor } from '../../core/index.ts';
import { provideItemMenuEntries } from '../../widgets/index.ts';
import { ReconcileUIFlowService } from './reconcile-flow.service.ts';
import { reconcileMenuEntries } from './reconcile-menu.ts';

/** Finding what changed while nobody told the server. */
export const provideReconcile = (): Provider => [
  provideCommandContributor(ReconcileUIFlowService),
  provideItemMenuEntries('reconcile', reconcileMenuEntries),
];
