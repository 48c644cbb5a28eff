import type { Provider } from '@angular/core';
import { Analytics, CrashReports } from '../core/index.ts';
import { AnalyticsClient } from './analytics-client.ts';
import { CrashReportClient } from './crash-report-client.ts';

/** Where usage and crashes are reported to. */
export const provideTelemetry = (): Provider => [
  { provide: Analytics, useExisting: AnalyticsClient },
  { provide: CrashReports, useExisting: CrashReportClient },
];
