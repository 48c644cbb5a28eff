export * from './provide-sync.ts';
export * from './sync-flow.service.ts';
export * from './sync-runner.ts';
