/** Lines that differ: where a side has none in a change, its end is 0. */
export interface ChangedLines {
  originalStartLineNumber: number;
  originalEndLineNumber: number;
  modifiedStartLineNumber: number;
  modifiedEndLineNumber: number;
}

const countOf = (start: number, end: number): number => (end > 0 ? end - start + 1 : 0);

export function countChangedLines(changes: readonly ChangedLines[]): { added: number; removed: number } {
  let [added, removed] = [0, 0];
  for (const change of changes) {
    removed += countOf(change.originalStartLineNumber, change.originalEndLineNumber);
    added += countOf(change.modifiedStartLineNumber, change.modifiedEndLineNumber);
  }
  return { added, removed };
}
