export * from './changelist-file.component.ts';
export * from './changelist-file.ts';
export * from './copy-entry.ts';
export * from './pending-file-menu.ts';
export * from './provide-changelists.ts';
