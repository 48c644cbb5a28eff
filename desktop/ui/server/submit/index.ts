export * from './provide-submit.ts';
