import type { Provider } from '@angular/core';
import { provideCommandContributor } from '../../core/index.ts';
import { provideTimelineSection } from '../../widgets/index.ts';
import { ChangelistsUIFlowService } from './changelists-flow.service.ts';
import { PendingChangelistsComponent } from './pending-changelists.component.ts';

/** Pending changelists, in the timeline and by name. */
export const provideChangelists = (): Provider => [
  provideCommandContributor(ChangelistsUIFlowService),
  provideTimelineSection(PendingChangelistsComponent),
];
