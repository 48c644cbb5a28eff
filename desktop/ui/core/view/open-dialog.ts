import type { ComponentType } from '@angular/cdk/portal';
import type { MatDialog, MatDialogConfig } from '@angular/material/dialog';
import { firstValueFrom } from 'rxjs';
import { DIALOG_WIDTH } from '../prefs/app-constants.ts';
import { keyboardPlace, returnToPlace } from './keyboard-place.ts';
import { swallowSecondClick } from './second-click.ts';

/** For a dialog that may grow until only a narrow edge of the window is left around it. */
export const WINDOW_ROOM = { maxWidth: 'calc(100vw - 48px)', maxHeight: 'calc(100vh - 48px)' };

/**
 * Opens a dialog and resolves with what it closes with: nothing after Escape or a click beside it. The keyboard starts
 * at the dialog itself unless `autoFocus` names a better place; its first button would be the one that closes it. Afterwards
 * it goes on where it was.
 */
export async function openDialog<Result, Data = unknown>(
  dialog: MatDialog,
  component: ComponentType<unknown>,
  data: Data,
  { width = DIALOG_WIDTH, ...more }: MatDialogConfig<Data> = {},
): Promise<Result | undefined> {
  swallowSecondClick();
  const place = keyboardPlace();
  const opened = dialog.open<unknown, Data, Result>(component, {
    autoFocus: 'dialog',
    // Who types on while the dialog fades in loses no letter.
    delayFocusTrap: false,
    data,
    width,
    maxWidth: width,
    ...more,
  });
  opened.beforeClosed().subscribe(() => {
    swallowSecondClick();
    // Without animations the place before has the focus at once, and the Enter that closes the dialog would press it.
    if (window.event instanceof KeyboardEvent) window.event.preventDefault();
  });
  const result = await firstValueFrom(opened.afterClosed());
  returnToPlace(place);
  return result;
}
