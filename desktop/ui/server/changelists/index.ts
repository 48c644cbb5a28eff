export { ChangelistFileComponent } from './changelist-file.component.ts';
export { type ChangelistFile, toChangelistFile } from './changelist-file.ts';
export { copyEntry } from './copy-entry.ts';
export { PendingFileMenu } from './pending-file-menu.ts';
export { provideChangelists } from './provide-changelists.ts';
export { UnsentDescriptions } from './unsent-descriptions.ts';
