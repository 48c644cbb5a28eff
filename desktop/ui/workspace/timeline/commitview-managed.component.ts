import { Component, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { startWith } from 'rxjs';
import { DiskNavigationService } from '../../core/index.ts';
import { OvkWorkspaceService } from '../../versions/index.ts';

/** Loads the store of the workspace that the window enters, which every command on versions needs. */
@Component({ selector: 'commitview-managed', template: '' })
export class CommitViewManagedComponent {
  private readonly ovkWorkspaceService = inject(OvkWorkspaceService);

  constructor() {
    const diskNavigation = inject(DiskNavigationService);
    diskNavigation.onNavigateDir$
      .pipe(startWith(diskNavigation.getCurrentNavigation()), takeUntilDestroyed())
      .subscribe(({ workspacePath }) => {
        if (workspacePath && !this.ovkWorkspaceService.isLoaded(workspacePath)) this.load(workspacePath);
      });
  }

  private load(workdir: string): void {
    this.ovkWorkspaceService.reload(workdir).catch((error: unknown) => console.error(error));
  }
}
