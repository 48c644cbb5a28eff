export * from './diff/content-tests.ts';
export * from './diff/diff-flow.service.ts';
export * from './diff/diff-state.ts';
export * from './provide-compare.ts';
