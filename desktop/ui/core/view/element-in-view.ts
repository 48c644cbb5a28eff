/** Whether an element stands inside its container and below the upper edge of the page; only the height counts. */
export function isElementInView(element: Element, container: Element): boolean {
  const { top, bottom } = element.getBoundingClientRect();
  const frame = container.getBoundingClientRect();
  return top >= Math.max(0, frame.top) && bottom <= frame.bottom;
}
