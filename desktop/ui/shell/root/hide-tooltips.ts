/** Whoever clicks knows the button, and its tooltip would cover what opens. */
export function hideTooltips(event: Event): void {
  for (const element of event.composedPath())
    if (element instanceof Element && element.matches('.mat-mdc-tooltip-trigger'))
      // A tooltip goes when the pointer leaves its element.
      element.dispatchEvent(new MouseEvent('mouseleave'));
}
