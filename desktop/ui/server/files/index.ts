export * from './claim-flows.ts';
export * from './file-open-ui-flow.service.ts';
export * from './menu-targets.ts';
export * from './provide-files.ts';
