export { FileOpenUIFlowService, type FileToOpen } from './file-open-ui-flow.service.ts';
export { serverMenuFacts, toOpPaths } from './menu-targets.ts';
export { provideFiles } from './provide-files.ts';
