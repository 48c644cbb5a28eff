import { inject, Injectable } from '@angular/core';
import { DiskNavigationService } from '../../core/index.ts';
import { OvkWorkspaceService } from '../store/ovk-workspace.service.ts';

/** Keeps the window true to a workspace when a change breaks off half-way, with some files and the version changed. */
@Injectable({ providedIn: 'root' })
export class BrokenChanges {
  private readonly ovkWorkspaceService = inject(OvkWorkspaceService);
  private readonly diskNavigationService = inject(DiskNavigationService);

  /** Runs the change. After a failure the versions are read anew before anybody hears of it. */
  async watch(workdir: string, change: () => Promise<unknown>): Promise<void> {
    try {
      await change();
    } catch (error) {
      await this.ovkWorkspaceService.reload(workdir).catch(() => undefined);
      this.diskNavigationService.refresh();
      throw error;
    }
  }
}
