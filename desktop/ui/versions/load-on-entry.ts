import { inject, provideAppInitializer } from '@angular/core';
import { DiskNavigationService } from '../core/index.ts';
import { FlowSteps } from './flows/flow-steps.ts';
import { OvkWorkspaceService } from './store/ovk-workspace.service.ts';

/** Loads a workspace's store when the window enters it, for as long as no view does so itself. */
export const provideLoadOnEntry = () =>
  provideAppInitializer(() => {
    const store = inject(OvkWorkspaceService);
    const steps = inject(FlowSteps);
    let inside = '';
    inject(DiskNavigationService).onNavigateDir$.subscribe(({ isInWorkspace, workspacePath }) => {
      const entered = isInWorkspace ? workspacePath : '';
      if (entered && entered !== inside)
        void steps.attempt(() => Promise.all([store.reload(entered), store.status(entered)]));
      inside = entered;
    });
  });
