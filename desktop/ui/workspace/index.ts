export { type DirChangeEvent, FileWatcherService } from './file-watcher.service.ts';
export * from './load-project-view.ts';
export * from './ravelint-changes-state.service.ts';
