/** Gives the keyboard to the list of files, where every key of the file browser works. */
export function focusItems(browser: HTMLElement, options: FocusOptions = {}): void {
  browser.querySelector<HTMLElement>('[role="grid"]')?.focus({ preventScroll: true, ...options });
}
