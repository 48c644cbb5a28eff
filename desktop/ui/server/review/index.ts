export * from './code-review-flow.service.ts';
export * from './code-review.service.ts';
export * from './review-pill.component.ts';
