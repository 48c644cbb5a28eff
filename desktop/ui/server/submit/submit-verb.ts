/** What submitting a file means for it, after "Submit for". */
export function submitVerb(action: string): string {
  if (action.startsWith('move')) return 'move';
  if (/^(branch|integrate)/.test(action)) return 'integrate';
  return { a: 'add', e: 'edit', d: 'delete' }[action[0] ?? ''] ?? action;
}
