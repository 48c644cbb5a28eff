export { provideReconcile } from './provide-reconcile.ts';
