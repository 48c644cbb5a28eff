export * from './analytics-client.ts';
export * from './crash-report-client.ts';
export * from './provide-telemetry.ts';
export * from './telemetry-events.ts';
export * from './telemetry.service.ts';
