/** The line of an ignore file that means this path, whatever signs its name holds. */
export function patternFor(path: string): string {
  return path
    .replace(/[\\*?[\]]/g, '\\$&')
    .replace(/^[#!]/, '\\$&')
    .replace(/ $/, '\\ ');
}
