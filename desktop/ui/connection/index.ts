export * from './create-workspace/create-workspace-state.ts';
export * from './create-workspace/create-workspace-ui-flow.service.ts';
export { StoreCreation } from './create-workspace/store-creation.ts';
export * from './servers/consolidated-server.service.ts';
