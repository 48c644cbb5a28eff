/** Lets a name that doesn't fit be read in full under the pointer. */
export function tellCutName(event: MouseEvent): void {
  const name = (event.target as Element).closest<HTMLElement>('.caption, .name-cell > .path');
  if (!name) return;
  const parts = [name, ...name.querySelectorAll<HTMLElement>('*')];
  const isCut = parts.some((part) => part.scrollWidth > part.clientWidth || part.scrollHeight > part.clientHeight + 1);
  name.title = isCut ? (name.textContent ?? '') : '';
}
