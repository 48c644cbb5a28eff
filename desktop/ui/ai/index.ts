export * from './provide-ai.ts';
