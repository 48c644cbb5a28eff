import type { ComponentType } from '@angular/cdk/portal';
import type { MatDialog, MatDialogConfig } from '@angular/material/dialog';
import { firstValueFrom } from 'rxjs';
import { DIALOG_WIDTH } from '../prefs/app-constants.ts';

/** Opens a dialog and resolves with what it closes with: nothing after Escape or a click beside it. */
export function openDialog<Result, Data = unknown>(
  dialog: MatDialog,
  component: ComponentType<unknown>,
  data: Data,
  { width = DIALOG_WIDTH, ...more }: MatDialogConfig<Data> = {},
): Promise<Result | undefined> {
  const opened = dialog.open<unknown, Data, Result>(component, { data, width, maxWidth: width, ...more });
  return firstValueFrom(opened.afterClosed());
}
