/** The browser hides the files of a drag that a page began; the desktop shell leaves this mark instead. */
const OWN_DRAG_TYPE = 'application/x-window-files';

/** Whether a drag carries files, from the system or from one of the program's own windows. */
export function isFileDrag(event: DragEvent): boolean {
  const types = event.dataTransfer?.types ?? [];
  return types[0] === 'Files' || types.includes(OWN_DRAG_TYPE);
}

/** Lets the program's windows see a drag of files at once: the system may still be taking in a large number of them. */
export function markFileDrag(event: DragEvent): void {
  event.dataTransfer?.setData(OWN_DRAG_TYPE, '1');
}

/** Whether a drag that leaves an element has only moved on to something inside it. */
export const staysInside = (event: DragEvent): boolean =>
  (event.currentTarget as Element).contains(event.relatedTarget as Node | null);
