export * from './provide-submitted.ts';
