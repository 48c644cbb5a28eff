export { type DirChangeEvent, FileWatcherService } from './file-watcher.service.ts';
export * from './load-project-view.ts';
