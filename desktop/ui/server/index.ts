export { FileOpenUIFlowService, type FileToOpen } from './files/index.ts';
export { provideServer } from './provide-server.ts';
export { XQEnvService } from './xq-env.service.ts';
