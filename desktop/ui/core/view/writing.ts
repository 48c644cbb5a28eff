import { isTypingInField } from './typing-in-field.ts';

/** So long somebody may look for the next key of a text. */
const LONGEST_SEARCH_MS = 2000;

let writtenAt = -Infinity;

/**
 * Whether somebody is in the middle of a text. They may not have seen yet what has come up meanwhile, so no key of the text is
 * an answer to that.
 */
export const isWriting = (): boolean => performance.now() - writtenAt < LONGEST_SEARCH_MS;

/** A letter is never a command here. Digits and blanks can be: outside fields they only go on with a text. */
function follow(event: KeyboardEvent): void {
  const isHeld = event.ctrlKey || event.metaKey || event.altKey;
  if (/^(?:.|Process)$/u.test(event.key) && !isHeld) {
    if (/\p{L}/u.test(event.key) || isTypingInField(event) || isWriting()) writtenAt = performance.now();
  } else if (!/^(?:Shift|AltGraph|CapsLock|Dead|Backspace)$/.test(event.key)) stop();
}

/** Whoever clicks, or presses any other key, has done with the text and means what comes next. */
function stop(): void {
  writtenAt = -Infinity;
}

addEventListener('keydown', follow, true);
addEventListener('click', stop, true);
