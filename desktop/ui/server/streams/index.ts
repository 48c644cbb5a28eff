export * from './provide-streams.ts';
