import { isTypingInField } from './typing-in-field.ts';

/** Who sees a question in the middle of a text needs longer than this to read it. */
const LONGEST_PAUSE_MS = 1500;

let writtenAt = -Infinity;

/**
 * Whether somebody is in the middle of a text. They may not have seen yet what has come up meanwhile, so no key of the text is
 * an answer to that.
 */
export const isWriting = (pause = LONGEST_PAUSE_MS): boolean => performance.now() - writtenAt < pause;

const goOn = (): void => void (writtenAt = performance.now());
/** Whoever clicks, or presses a key that is no text, means what comes next. */
const stop = (): void => void (writtenAt = -Infinity);

function follow(event: KeyboardEvent): void {
  const { key } = event;
  const isHeld = event.ctrlKey || event.metaKey;
  if (isTypingInField(event)) {
    const isNewLine = key === 'Enter' && !isHeld && document.activeElement!.matches('textarea');
    if (!isNewLine && /^(?:Enter|Tab|Escape|F\d+)$/.test(key)) stop();
    else goOn();
    return;
  }
  const pressesButton = key === ' ' && document.activeElement?.closest('button');
  if (isHeld || pressesButton || !/^(?:.|Shift|Alt|AltGraph|CapsLock|Dead|Process|Backspace)$/u.test(key)) stop();
  // No command is a letter alone. A number can be an answer, also one that is pressed again and again.
  else if (/^\p{L}$/u.test(key) || (/^\P{N}$/u.test(key) && isWriting())) goOn();
}

addEventListener('keydown', follow, true);
addEventListener('click', stop, true);
