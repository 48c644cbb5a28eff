import { withSigns } from '../text/with-signs.ts';

/**
 * Turns a label into a field for a moment. Resolves with what the field holds when it loses the focus or Enter is
 * pressed, and with nothing after Escape; what an unchanged or empty text means is for the caller to say. Whoever can't
 * see where the field stands hears its name.
 */
export function editInline(
  element: HTMLElement,
  text: string,
  tag: string,
  className: string,
  selection?: { start: number; end: number },
  name = 'New text',
): Promise<string | null> {
  // The page's own text node comes back afterwards, or its binding would go on writing into nothing.
  const before = [...element.childNodes];
  const label = before.find((node) => node instanceof Text && node.data.trim()) as Text | undefined;
  const focused = document.activeElement as HTMLElement | null;
  const field = document.createElement(tag) as HTMLInputElement;
  field.className = className;
  field.value = text;
  field.ariaLabel = name;
  element.replaceChildren(field);
  field.focus();
  if (selection) field.setSelectionRange(selection.start, selection.end);
  else field.select();

  return new Promise((resolve) => {
    let open = true;
    const close = (result: string | null): void => {
      if (!open) return;
      open = false;
      element.replaceChildren(...before);
      if (result !== null && label) label.data = withSigns(result);
      else if (result !== null) element.textContent = withSigns(result);
      resolve(result);
    };
    field.addEventListener('blur', () => {
      if (document.activeElement !== field) return close(field.value);
      // Whoever only looks at another window comes back to the same field, unless it has gone meanwhile.
      addEventListener('focus', () => field.isConnected || close(null), { once: true });
    });
    field.addEventListener('keydown', (event) => {
      if (!['Enter', 'Escape'].includes(event.key)) return;
      event.preventDefault();
      event.stopPropagation();
      if (event.key === 'Escape') close(null);
      else field.blur();
      // Whoever types goes on from where they were.
      focused?.focus({ preventScroll: true });
    });
  });
}
