import { isTypingInField } from './typing-in-field.ts';

/** So long somebody may look for the next key of a text. */
const LONGEST_SEARCH_MS = 2000;

let writtenAt = -Infinity;

/**
 * Whether somebody is in the middle of a text. They may not have seen yet what has come up meanwhile, so no key of the text is
 * an answer to that.
 */
export const isWriting = (): boolean => performance.now() - writtenAt < LONGEST_SEARCH_MS;

/** Letters are always text: no command here is a letter alone. Numbers and blanks can answer, unless a text goes on with them. */
function follow(event: KeyboardEvent): void {
  const pressesButton = event.key === ' ' && document.activeElement?.closest('button');
  const isText = /^(?:.|Process)$/u.test(event.key) && !event.ctrlKey && !event.metaKey && !event.altKey;
  if (isText && !pressesButton) {
    if (/\p{L}/u.test(event.key) || isTypingInField(event) || isWriting()) writtenAt = performance.now();
  } else if (!/^(?:Shift|AltGraph|CapsLock|Dead|Backspace)$/.test(event.key)) stop();
}

/** Whoever clicks, or presses any other key, has done with the text and means what comes next. */
function stop(): void {
  writtenAt = -Infinity;
}

addEventListener('keydown', follow, true);
addEventListener('click', stop, true);
