export * from './active-file-panel-state.service.ts';
export * from './active-workspace.ts';
export {
  emptyBadge,
  FileviewType,
  type ItemBadge,
  type ItemStats,
  type ItemSysStats,
} from './file-browser/browser-item.ts';
export * from './file-browser/item-mark.component.ts';
export { type DirChangeEvent, FileWatcherService } from './file-watcher.service.ts';
export * from './load-project-view.ts';
export * from './multi-selection.ts';
export * from './ravelint-changes-state.service.ts';
export * from './server-needs.ts';
export * from './widgets/drop-zone.component.ts';
export * from './widgets/item-picture.component.ts';
export * from './widgets/layout-switch.component.ts';
export * from './widgets/toggle-button.component.ts';
export * from './widgets/toggle-group.component.ts';
export * from './workspace-views.ts';
export * from './xq-fetchables.service.ts';
