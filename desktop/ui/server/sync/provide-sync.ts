import type { Provider } from '@angular/core';
import { provideCommandContributor } from '../../core/index.ts';
import { XQSyncUIFlowService } from './sync-flow.service.ts';

/** Bringing files and workspaces up to date. */
export const provideSync = (): Provider => provideCommandContributor(XQSyncUIFlowService);
