import type { MatSnackBar } from '@angular/material/snack-bar';
import { race, type Subscription, timer } from 'rxjs';
import { recordUserMessage, UserMessageKind } from '../log/user-message-log.ts';

/** A few lines. The log has the whole text, which may name thousands of files. */
const MOST_CHARACTERS = 400;

const shorten = (text: string): string =>
  text.length > MOST_CHARACTERS ? `${text.slice(0, MOST_CHARACTERS).trimEnd()}…` : text;

type Bar = ReturnType<MatSnackBar['open']>;

/** Time to read what went wrong, before good news takes its place. */
const READING_MS = 3000;
let lastError: { bar: Bar; readBy: number } | undefined;
/** The good news that waits. */
let waiting: Subscription | undefined;

function open(snackBar: MatSnackBar, kind: UserMessageKind, text: string): Bar {
  waiting?.unsubscribe();
  const isError = kind === UserMessageKind.Error;
  const look = isError ? { duration: 6000, panelClass: 'error-snackbar' } : { duration: 3000 };
  const bar = snackBar.open(shorten(text), 'Close', { ...look, horizontalPosition: 'center' });
  if (isError) lastError = { bar, readBy: Date.now() + READING_MS };
  return bar;
}

/** A page that ends takes its message down too, and has no place for another one. */
function openIfPossible(...message: Parameters<typeof open>): Bar | undefined {
  try {
    return open(...message);
  } catch {
    return undefined;
  }
}

export function showErrorSnackbar(snackBar: MatSnackBar, text: string): void {
  recordUserMessage(UserMessageKind.Error, text);
  open(snackBar, UserMessageKind.Error, text);
}

/** Where a flow goes on after something has failed, the failure is told first. */
export function showInfoSnackbar(snackBar: MatSnackBar, text: string): void {
  recordUserMessage(UserMessageKind.Info, text);
  const shown = snackBar._openedSnackBarRef;
  const unreadFor = shown && shown === lastError?.bar ? lastError.readBy - Date.now() : 0;
  if (!shown || unreadFor <= 0) return void open(snackBar, UserMessageKind.Info, text);
  waiting?.unsubscribe();
  waiting = race(timer(unreadFor), shown.afterDismissed()).subscribe(() =>
    openIfPossible(snackBar, UserMessageKind.Info, text),
  );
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
    openIfPossible(snackBar, ...message)
      ?.afterDismissed()
      .subscribe(() => snackBar._openedSnackBarRef || show(place + 1));
  };
  show(0);
}
