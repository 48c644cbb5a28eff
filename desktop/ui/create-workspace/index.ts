export { CreateWorkspaceMode } from './create-workspace-model.ts';
export { CreateWorkspaceUIFlowService } from './create-workspace-ui-flow.service.ts';
export { provideCreateWorkspace } from './provide-create-workspace.ts';
export { StoreCreation } from './store-creation.ts';
