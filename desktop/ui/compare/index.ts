export * from './conflicts/open-conflicts-modal.ts';
export * from './conflicts/open-local-conflicts-modal.ts';
export * from './diff/content-tests.ts';
export * from './diff/diff-flow.service.ts';
export * from './diff/diff-state.ts';
export * from './preview/file-preview-flow.ts';
export * from './preview/load-file-preview.ts';
export * from './provide-compare.ts';
