export * from './xq-env.service.ts';
export * from './files/file-open-ui-flow.service.ts';
