import { inject, Injectable } from '@angular/core';
import { IgnoreFlows } from './flows/ignore-flows.ts';
import { OvkWorkspaceService } from './store/ovk-workspace.service.ts';

/** Keeps the store's own folder in each workspace's ignore file, whoever edits that file. */
@Injectable({ providedIn: 'root' })
export class OrvikIgnoreGuardService {
  private readonly ovkWorkspaceService = inject(OvkWorkspaceService);
  private readonly ignoring = inject(IgnoreFlows);
  private readonly seen = new Set<string>();

  /** Looks after every workspace from now on, once for each window, and after what the window itself waits for. */
  initialize(): void {
    this.ovkWorkspaceService.onFinishRepoLoad$.subscribe((load) => {
      const workdir = load.getCwd();
      if (load.getContents() || this.seen.has(workdir)) return;
      this.seen.add(workdir);
      void this.ignoring.ensureOrvikIgnoredUIFlow(workdir);
    });
  }
}
