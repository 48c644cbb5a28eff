/** What submitting a file means for it, after "Submit for". */
export function submitVerb(action: string): string {
  if (action.startsWith('move')) return 'move';
  if (/^(branch|integrate)/.test(action)) return 'integrate';
  return { a: 'add', e: 'edit', d: 'delete' }[action[0] ?? ''] ?? action;
}

/** The colour of a file's line. */
export function submitLook(action: string): string {
  return { a: 'added', e: 'edited', d: 'deleted' }[action[0] ?? ''] ?? 'other';
}
