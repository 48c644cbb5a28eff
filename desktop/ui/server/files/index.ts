export * from './provide-files.ts';
export * from './file-open-ui-flow.service.ts';
