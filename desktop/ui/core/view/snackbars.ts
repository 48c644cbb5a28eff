import type { MatSnackBar } from '@angular/material/snack-bar';
import { recordUserMessage, UserMessageKind } from '../log/user-message-log.ts';

/** A few lines. The log has the whole text, which may name thousands of files. */
const MOST_CHARACTERS = 400;

const shorten = (text: string): string =>
  text.length > MOST_CHARACTERS ? `${text.slice(0, MOST_CHARACTERS).trimEnd()}…` : text;

function open(snackBar: MatSnackBar, kind: UserMessageKind, text: string): ReturnType<MatSnackBar['open']> {
  const look = kind === UserMessageKind.Error ? { duration: 6000, panelClass: 'error-snackbar' } : { duration: 3000 };
  return snackBar.open(shorten(text), 'Close', { ...look, horizontalPosition: 'center' });
}

export function showErrorSnackbar(snackBar: MatSnackBar, text: string): void {
  recordUserMessage(UserMessageKind.Error, text);
  open(snackBar, UserMessageKind.Error, text);
}

export function showInfoSnackbar(snackBar: MatSnackBar, text: string): void {
  recordUserMessage(UserMessageKind.Info, text);
  open(snackBar, UserMessageKind.Info, text);
}

/** Shows each text once the one before it has gone, until there is other news. The log has them all at once. */
export function showSnackbarsInTurn(
  snackBar: MatSnackBar,
  messages: readonly (readonly [UserMessageKind, string])[],
): void {
  for (const [kind, text] of messages) recordUserMessage(kind, text);
  const show = (place: number): void => {
    const message = messages[place];
    if (!message) return;
    open(snackBar, ...message)
      .afterDismissed()
      .subscribe(() => {
        if (snackBar._openedSnackBarRef) return;
        try {
          show(place + 1);
        } catch {
          // A page that ends takes its message down too, and has no place for another one.
        }
      });
  };
  show(0);
}
