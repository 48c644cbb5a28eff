export * from './provide-shelves.ts';
