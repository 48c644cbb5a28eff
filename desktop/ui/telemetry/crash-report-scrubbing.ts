/** Stands in a report where a path or a file name stood. */
const mask = '********';

/** Whether the first line of a text, which ends at `lineEnd`, names no path. */
export function firstLineIsClean(text: string, lineEnd: number): boolean {
  if (lineEnd < 0) return false;
  const separator = ['%2F', '/', '\\'].map((mark) => text.indexOf(mark)).find((at) => at >= 0);
  return separator === undefined || separator > lineEnd;
}

/** Masks the path in a text; a file's ending stays, since it helps to find the fault. */
export function removePathAndFileSubstring(text: string): string {
  const query = text.lastIndexOf('?cwd=');
  const lineEnd = text.indexOf('\n');
  if (query < 0 && text.startsWith('http://')) return text;
  if ((query < 0 || lineEnd < query) && firstLineIsClean(text, lineEnd)) return text.slice(0, lineEnd);

  const separator = ['%2F', '/', '\\'].map((mark) => text.lastIndexOf(mark)).find((at) => at > query) ?? -1;
  if (query < 0 && separator < 0) return text;
  const dot = text.lastIndexOf('.');
  const ending = dot > Math.max(separator, query) ? text.slice(dot) : '';
  return (query < 0 ? '' : text.slice(0, query) + '?cwd=') + mask + ending;
}

/** Masks the named text fields wherever they stand in an event, in place. */
export function cleanUrls(event: object, names: ReadonlySet<string>): void {
  search(event, names, new Set());
}

/** Call stacks name the program's own files, which are needed and tell nothing of the user: they are not entered. */
export function search(start: unknown, names: ReadonlySet<string>, visited: Set<object>): void {
  if (typeof start !== 'object' || start === null) return;
  visited.add(start);
  const open = [start as Record<string, unknown>];
  for (let record = open.pop(); record; record = open.pop()) {
    for (const [key, value] of Object.entries(record)) {
      if (typeof value === 'string') {
        if (names.has(key)) record[key] = removePathAndFileSubstring(value);
      } else if (typeof value === 'object' && value !== null && !visited.has(value)) {
        visited.add(value);
        if (key !== 'stacktrace') open.push(value as Record<string, unknown>);
      }
    }
  }
}
