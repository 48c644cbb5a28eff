export * from './provide-sync.ts';
export * from './sync-runner.ts';
