export * from './ovk-workspace.service.ts';
