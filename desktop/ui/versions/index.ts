export * from './store/ovk-workspace.service.ts';
export { StatusScanMode } from './store/status-scans.ts';
export type { CreatedVersion, RestoredVersion } from './store/store-events.ts';
export * from './store/workspace-store-record.ts';
export * from './flows/ovk-workspace-ui-flow.service.ts';
export * from './load-on-entry.ts';
export * from './needs.ts';
export * from './orvik-ignore-guard.service.ts';
export * from './storage/xq-storage-ui-flow.service.ts';
