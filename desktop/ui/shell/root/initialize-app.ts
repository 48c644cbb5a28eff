import { Injectable, inject } from '@angular/core';
import { FavoritesService, ProfilePathService, VolumesService } from '../../core/index.ts';
import { CharsetService } from '../../connection/index.ts';
import { CrashReportClient, TelemetryService } from '../../telemetry/index.ts';
import { WorkspaceMigrationGuard } from '../migration/workspace-migration-guard.ts';

/** What has to stand before the window's root component is made. */
@Injectable({ providedIn: 'root' })
export class AppInitializer {
  private readonly profilePathService = inject(ProfilePathService);
  private readonly favoritesService = inject(FavoritesService);
  private readonly volumesService = inject(VolumesService);
  private readonly charsetService = inject(CharsetService);
  private readonly telemetryService = inject(TelemetryService);
  private readonly crashReports = inject(CrashReportClient);

  constructor() {
    // It has to see the window's very first move.
    inject(WorkspaceMigrationGuard);
  }

  /** Rejects with what went wrong. The root component is made all the same, since it shows the failure. */
  readonly finished = this.initializeApp();

  private async initializeApp(): Promise<void> {
    this.crashReports.addEventProcessor(TelemetryService.eventProcessing);
    await Promise.all([this.telemetryService.setupCrashReportUser(), this.profilePathService.init()]);
    await Promise.all([this.favoritesService.init(), this.volumesService.init(), this.charsetService.init()]);
  }
}
