export * from './store/ovk-workspace.service.ts';
export { StatusScanMode } from './store/status-scans.ts';
export type { CreatedVersion, RestoredVersion } from './store/store-events.ts';
export * from './store/workspace-store-record.ts';
