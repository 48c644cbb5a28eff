export { provideShelves } from './provide-shelves.ts';
export { ShelvingUIFlowService } from './shelving-flow.service.ts';
