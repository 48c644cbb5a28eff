const takesKeys = 'button, a[href], input, select, textarea, [tabindex="0"]';

/** Where the keyboard is: the focused element, and what it lies in. */
export function keyboardPlace(): HTMLElement[] {
  const place: HTMLElement[] = [];
  for (let element = document.activeElement; element && element !== document.body; element = element.parentElement)
    place.push(element as HTMLElement);
  return place;
}

/** Brings the keyboard back, or as near as it still can go: what was focused may be gone or disabled by now. */
export function returnToPlace(place: readonly HTMLElement[]): void {
  for (const element of place.filter(({ isConnected }) => isConnected))
    for (const candidate of [element, ...element.querySelectorAll<HTMLElement>(takesKeys)]) {
      if (document.activeElement !== document.body) return;
      candidate.focus({ preventScroll: true });
    }
}
