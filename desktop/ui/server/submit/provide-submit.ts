import type { Provider } from '@angular/core';
import { provideCommandContributor } from '../../core/index.ts';
import { SubmitUIFlowService } from './submit-flow.service.ts';

/** Sending a changelist to the server. */
export const provideSubmit = (): Provider => [provideCommandContributor(SubmitUIFlowService)];
