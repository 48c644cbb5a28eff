import { ErrorHandler, Injectable, Injector, inject } from '@angular/core';
import { scriptPathFromArgv } from '../../core/index.ts';
import { CrashReportClient } from '../../telemetry/index.ts';
import { FeedbackService } from '../feedback/feedback.service.ts';

/** The browser's word for a layout that settles one frame later. It comes as an error, but nothing is wrong. */
const isLateLayout = (error: unknown): boolean =>
  error instanceof Error && error.cause instanceof ErrorEvent && error.cause.message.startsWith('ResizeObserver loop');

/** Whatever nobody caught goes to the console and, if the user shares that, into a crash report. */
@Injectable()
export class CrashReportErrorHandler extends ErrorHandler {
  private readonly crashReports = inject(CrashReportClient);
  private readonly injector = inject(Injector);

  override handleError(error: unknown): void {
    if (isLateLayout(error)) return;
    super.handleError(error);
    void this.report(error);
  }

  private async report(error: unknown): Promise<void> {
    const wasSent = await this.crashReports.captureException(error);
    // Nobody can answer a dialog during a script run. Dialogs themselves need this handler, so they are fetched late.
    if (wasSent && !scriptPathFromArgv()) await this.injector.get(FeedbackService).askWhatHappened();
  }
}
