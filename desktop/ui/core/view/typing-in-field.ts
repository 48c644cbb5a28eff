const textFields =
  'textarea, [contenteditable]:not([contenteditable="false"]), ' +
  'input:not([type="button"], [type="checkbox"], [type="color"], [type="file"], [type="image"], [type="radio"], ' +
  '[type="range"], [type="reset"], [type="submit"])';

/** Whether a key belongs to what the user is writing, and not to a shortcut. */
export function isTypingInField(event: KeyboardEvent): boolean {
  if ((event.target as Element | null)?.id === 'id_comments') return true;
  return document.activeElement?.closest(textFields) != null;
}
