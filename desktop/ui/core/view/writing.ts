import { isTypingInField } from './typing-in-field.ts';

/** Who sees a question in the middle of a text needs longer than this to read it. */
const LONGEST_PAUSE_MS = 1500;

/** They end what is written in a field, and often start something with it. */
const endsText = /^(?:Enter|Tab|Escape|F\d+)$/;
const belongsToText = /^(?:.|Shift|Alt|AltGraph|CapsLock|Dead|Process|Backspace)$/u;

let writtenAt = -Infinity;

/** Whether the last thing that somebody did here was to write. What comes up then comes as a surprise. */
export const hasWritten = (): boolean => writtenAt > -Infinity;

/** Whether they are in the middle of it. They may not have seen yet what has come up, so no key of the text is an answer to that. */
export const isWriting = (): boolean => performance.now() - writtenAt < LONGEST_PAUSE_MS;

const goOn = (): void => void (writtenAt = performance.now());
const stop = (): void => void (writtenAt = -Infinity);

function follow(event: KeyboardEvent): void {
  const { key } = event;
  if (isTypingInField(event)) {
    const isNewLine = key === 'Enter' && event.shiftKey;
    return endsText.test(key) && !isNewLine ? stop() : goOn();
  }
  const pressesButton = key === ' ' && document.activeElement?.closest('button');
  if (event.ctrlKey || event.metaKey || pressesButton || !belongsToText.test(key)) return stop();
  // No command is a letter alone. A number can be an answer, also one that is pressed again and again.
  if (/^\p{L}$/u.test(key) || (/^\P{N}$/u.test(key) && isWriting())) goOn();
}

addEventListener('keydown', follow, true);
addEventListener('click', stop, true);
