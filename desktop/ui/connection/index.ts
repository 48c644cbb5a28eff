export * from './create-workspace/create-workspace-state.ts';
export * from './create-workspace/create-workspace-ui-flow.service.ts';
export * from './servers/consolidated-server.service.ts';
