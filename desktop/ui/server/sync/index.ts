export * from './provide-sync.ts';
