import type { MatSnackBar } from '@angular/material/snack-bar';
import { recordUserMessage, UserMessageKind } from '../log/user-message-log.ts';

/** A few lines. The log has the whole text, which may name thousands of files. */
const MOST_CHARACTERS = 400;

const shorten = (text: string): string =>
  text.length > MOST_CHARACTERS ? `${text.slice(0, MOST_CHARACTERS).trimEnd()}…` : text;

export function showErrorSnackbar(snackBar: MatSnackBar, text: string): void {
  recordUserMessage(UserMessageKind.Error, text);
  snackBar.open(shorten(text), 'Close', { duration: 6000, horizontalPosition: 'center', panelClass: 'error-snackbar' });
}

export function showInfoSnackbar(snackBar: MatSnackBar, text: string): void {
  recordUserMessage(UserMessageKind.Info, text);
  snackBar.open(shorten(text), 'Close', { duration: 3000, horizontalPosition: 'center' });
}
