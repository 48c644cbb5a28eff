import type { MatSnackBar } from '@angular/material/snack-bar';
import { recordUserMessage, UserMessageKind } from '../log/user-message-log.ts';

export function showErrorSnackbar(snackBar: MatSnackBar, text: string): void {
  recordUserMessage(UserMessageKind.Error, text);
  snackBar.open(text, 'Close', { duration: 6000, horizontalPosition: 'center', panelClass: 'error-snackbar' });
}

export function showInfoSnackbar(snackBar: MatSnackBar, text: string): void {
  recordUserMessage(UserMessageKind.Info, text);
  snackBar.open(text, 'Close', { duration: 3000, horizontalPosition: 'center' });
}
