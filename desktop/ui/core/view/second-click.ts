import { consume } from './consume.ts';

export const DOUBLE_CLICK_MS = 500;

/**
 * Who opens or closes something with a double click wants that once, and doesn't mean the second one for what is under the
 * pointer by then.
 */
export function swallowSecondClick(): void {
  const over = new AbortController();
  const signal = AbortSignal.any([over.signal, AbortSignal.timeout(DOUBLE_CLICK_MS)]);
  const swallow = (event: MouseEvent): void => (event.detail > 1 ? consume(event) : over.abort());
  document.addEventListener('click', swallow, { capture: true, signal });
  document.addEventListener('keydown', swallowHeldKey, true);
}

/** Nor is a key that is still held meant for what has come by then. */
function swallowHeldKey(event: KeyboardEvent): void {
  if (event.repeat) consume(event);
  else document.removeEventListener('keydown', swallowHeldKey, true);
}
