import { ErrorHandler, Injectable, inject } from '@angular/core';
import { CrashReportClient } from '../telemetry/crash-report-client.ts';

/** Whatever nobody caught goes to the console and, if the user shares that, into a crash report. */
@Injectable()
export class CrashReportErrorHandler extends ErrorHandler {
  private readonly crashReports = inject(CrashReportClient);

  override handleError(error: unknown): void {
    super.handleError(error);
    void this.crashReports.captureException(error);
  }
}
