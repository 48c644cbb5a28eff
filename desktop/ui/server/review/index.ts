export * from './provide-review.ts';
