export * from './create-workspace-model.ts';
export * from './create-workspace-state.ts';
export * from './create-workspace-ui-flow.service.ts';
export * from './provide-create-workspace.ts';
export * from './store-creation.ts';
