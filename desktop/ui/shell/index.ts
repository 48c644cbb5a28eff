export * from './dialogs/charset-modal.ts';
export * from './dialogs/generic-modal.ts';
export * from './dialogs/include-modal.ts';
export * from './needs.ts';
export * from './telemetry/telemetry-events.ts';
export * from './telemetry/telemetry.service.ts';
export * from './workspaces.service.ts';
