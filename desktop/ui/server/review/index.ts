export * from './code-review.service.ts';
export * from './provide-review.ts';
