export * from './provide-reconcile.ts';
