export * from './file-watcher.service.ts';
export * from './load-project-view.ts';
