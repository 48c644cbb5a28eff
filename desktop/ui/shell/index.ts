export * from './workspaces.service.ts';
