import type { Provider } from '@angular/core';
import { provideCommandContributor } from '../../core/index.ts';
import { ChangelistsUIFlowService } from './changelists-flow.service.ts';

/** Pending changelists, in the timeline and by name. */
export const provideChangelists = (): Provider => [provideCommandContributor(ChangelistsUIFlowService)];
