const takesKeys = 'button, a[href], input, select, textarea, [tabindex="0"]';

/** Where the keyboard is: the focused element, and what it lies in. */
export function keyboardPlace(): HTMLElement[] {
  const place: HTMLElement[] = [];
  for (let element = document.activeElement; element && element !== document.body; element = element.parentElement)
    place.push(element as HTMLElement);
  return place;
}

/**
 * Brings the keyboard back, or as near as it still can go: what was focused may be gone or disabled by now. Whoever
 * works by keyboard goes on rather than back.
 */
export function returnToPlace(place: readonly HTMLElement[]): void {
  let inner: HTMLElement | undefined;
  for (const element of place.filter(({ isConnected }) => isConnected)) {
    const from = inner;
    const isNext = (each: Element): boolean =>
      !from || (from.compareDocumentPosition(each) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
    const within = [...element.querySelectorAll<HTMLElement>(takesKeys)];
    for (const candidate of [element, ...within.filter(isNext), ...within]) {
      if (document.activeElement !== document.body) return;
      candidate.focus({ preventScroll: true });
    }
    inner = element;
  }
}
