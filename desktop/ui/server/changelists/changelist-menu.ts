import type { MenuTemplateItem } from '../../core/index.ts';
import type { PendingChangelist } from './pending-changelist.ts';

export interface ChangelistMenuActions {
  submit(): unknown;
  shelve(): unknown;
  reconcile(): unknown;
  diff(): unknown;
  rename(): unknown;
  remove(): unknown;
}

/** The menu of a pending changelist. */
export function changelistMenu(
  { files, isDefault }: PendingChangelist,
  { submit, shelve, reconcile, diff, rename, remove }: ChangelistMenuActions,
): MenuTemplateItem[] {
  const hasFiles = files.length > 0;
  return [
    { label: 'Submit Changelist', enabled: hasFiles, click: submit },
    { label: 'Shelve Files', enabled: hasFiles, click: shelve },
    { label: 'Reconcile into Changelist', click: reconcile },
    { label: 'Diff against Have…', enabled: hasFiles, click: diff },
    { type: 'separator' },
    { label: 'Rename Changelist', enabled: !isDefault, click: rename },
    { label: 'Delete Changelist', enabled: !isDefault, click: remove },
  ];
}
