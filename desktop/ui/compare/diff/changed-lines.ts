/** Lines that differ: where a side has none in a change, its end is 0. */
export interface ChangedLines {
  originalStartLineNumber: number;
  originalEndLineNumber: number;
  modifiedStartLineNumber: number;
  modifiedEndLineNumber: number;
}

const countOf = (start: number, end: number): number => (end > 0 ? end - start + 1 : 0);
/** The end of the last line begins no further one. */
const linesOf = (text: string): number => (text ? text.replace(/\n$/, '').split('\n').length : 0);

export function countChangedLines(
  changes: readonly ChangedLines[],
  { left, right }: { left: string; right: string },
): { added: number; removed: number } {
  // The editor sees one empty line where there is nothing at all.
  if (!left || !right) return { added: linesOf(right), removed: linesOf(left) };
  let [added, removed] = [0, 0];
  for (const change of changes) {
    removed += countOf(change.originalStartLineNumber, change.originalEndLineNumber);
    added += countOf(change.modifiedStartLineNumber, change.modifiedEndLineNumber);
  }
  return { added, removed };
}
