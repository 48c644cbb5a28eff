export { CrashReportClient } from './crash-report-client.ts';
export { provideTelemetry } from './provide-telemetry.ts';
export { TelemetryService } from './telemetry.service.ts';
