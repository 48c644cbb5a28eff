/** Lets a name that doesn't fit be read in full under the pointer. */
export function tellCutName(event: MouseEvent): void {
  const name = (event.target as Element).closest<HTMLElement>('.caption, .name-cell > .path');
  if (!name) return;
  // A name without its middle has all of it beside.
  const isInParts = name.querySelector('.unseen') !== null;
  const texts = isInParts ? [...name.querySelectorAll('.path-folder, .unseen')] : [name];
  const parts = [name, ...name.querySelectorAll<HTMLElement>('*:not(.unseen)')];
  const isCut = parts.some((part) => part.scrollWidth > part.clientWidth || part.scrollHeight > part.clientHeight + 1);
  const isShort = name.matches('.caption') && isInParts;
  name.title = isCut || isShort ? texts.map((text) => text.textContent).join('') : '';
}
