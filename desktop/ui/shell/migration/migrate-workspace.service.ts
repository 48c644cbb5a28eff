import { Injectable } from '@angular/core';
import { cmdMigrateRepo } from '../../backend/index.ts';

/** Brings the local store of an older workspace up to date. */
@Injectable({ providedIn: 'root' })
export class MigrateWorkspaceService {
  private readonly _migrationRunning = new Set<string>();

  /** Tracks the given paths from then on. A second request while one is running does nothing. */
  async migrateFromV0ToV2(workdir: string, pathspecs: string[]): Promise<void> {
    if (this._migrationRunning.has(workdir)) return;
    this._migrationRunning.add(workdir);
    try {
      await cmdMigrateRepo(workdir, pathspecs);
    } finally {
      this._migrationRunning.delete(workdir);
    }
  }
}
