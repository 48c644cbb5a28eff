export * from './provide-changelists.ts';
