import type { Provider } from '@angular/core';
import { provideCommandContributor } from './commands/command-bus.ts';
import { AppViewUIFlowService } from './navigation/app-view-ui-flow.service.ts';
import { DiskNavigationService } from './navigation/disk-navigation.service.ts';
import { HistoryStateContributor } from './state/history-state.ts';
import { provideStateContributor } from './state/state-inspector.ts';

/** Moving about in a window. */
export const provideCore = (): Provider => [
  provideCommandContributor(DiskNavigationService),
  provideCommandContributor(AppViewUIFlowService),
  provideStateContributor(DiskNavigationService),
  provideStateContributor(HistoryStateContributor),
];
