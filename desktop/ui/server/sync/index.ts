export { provideSync } from './provide-sync.ts';
export { SyncRunner } from './sync-runner.ts';
