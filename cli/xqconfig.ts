/** Settings as NAME=value lines: the form of a workspace's XQCONFIG file and of the user's own defaults. */
export type Values = Map<string, string>;

const nameOf = (line: string): string => /^\s*([A-Za-z]\w*)\s*=/.exec(line)?.[1]!.toUpperCase() ?? '';

export function parseValues(text: string): Values {
  const values: Values = new Map();
  for (const line of text.split(/\r?\n/)) {
    const name = nameOf(line);
    if (name) values.set(name, line.slice(line.indexOf('=') + 1).trim());
  }
  return values;
}

/** The text with these values in it. An empty value takes its line out; every other line stays as it is. */
export function withValues(text: string, values: Values): string {
  const missing = new Map([...values].filter(([, value]) => value));
  const lines = text.split('\n').flatMap((line) => {
    const name = nameOf(line);
    if (!values.has(name)) return [line];
    const value = missing.get(name);
    missing.delete(name);
    return value === undefined ? [] : [`${name}=${value}${line.endsWith('\r') ? '\r' : ''}`];
  });
  if (lines.at(-1) === '') lines.pop();
  return [...lines, ...[...missing].map(([name, value]) => `${name}=${value}`), ''].join('\n');
}
