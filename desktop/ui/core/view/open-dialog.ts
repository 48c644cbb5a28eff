import type { ComponentType } from '@angular/cdk/portal';
import type { MatDialog, MatDialogConfig } from '@angular/material/dialog';
import { firstValueFrom } from 'rxjs';
import { DIALOG_WIDTH } from '../prefs/app-constants.ts';

/**
 * Opens a dialog and resolves with what it closes with: nothing after Escape or a click beside it. The keyboard starts
 * at the dialog itself unless `autoFocus` names a better place; its first button would be the one that closes it.
 */
export function openDialog<Result, Data = unknown>(
  dialog: MatDialog,
  component: ComponentType<unknown>,
  data: Data,
  { width = DIALOG_WIDTH, ...more }: MatDialogConfig<Data> = {},
): Promise<Result | undefined> {
  const opened = dialog.open<unknown, Data, Result>(component, {
    autoFocus: 'dialog',
    data,
    width,
    maxWidth: width,
    ...more,
  });
  return firstValueFrom(opened.afterClosed());
}
