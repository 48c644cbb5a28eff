import ignore, { type Ignore } from 'ignore';

/** Patterns as in an ignore file. Later ones go before earlier ones. */
export function readPatterns(...texts: string[]): Ignore {
  const patterns = ignore({ ignorecase: process.platform !== 'linux' });
  // Apart, since a byte order mark counts only at the very beginning.
  for (const text of texts) patterns.add(text);
  for (const rule of (patterns as unknown as Internals)._rules._rules)
    if (rule.pattern.split('**').length > 2)
      Object.defineProperty(rule, 'regex', { value: withoutRetries(rule.regex) });
  return patterns;
}

/** What we replace of the package, whose version is fixed. */
interface Internals {
  _rules: { _rules: { pattern: string; regex: RegExp }[] };
}

/** What the package makes of "/**" in the middle of a pattern. */
const anyFolders = String.raw`(?:\/[^\/]+)*`;

/**
 * The same expression, but quick. With several "**" in a pattern, it would try every way to share the folders of a path among
 * them: with a dozen and a deep path that never ends. What stands between two of them may as well match as early as it
 * can, since the second one takes all that is left.
 */
function withoutRetries({ source, flags }: RegExp): RegExp {
  const [start = '', ...parts] = source.split(anyFolders);
  const last = parts.pop();
  if (last === undefined) return new RegExp(source, flags);
  const early = parts.map((part) => String.raw`(?:(?!${part}\/)\/[^\/]+)*${part}`);
  return new RegExp([start, ...early, anyFolders, last].join(''), flags);
}
