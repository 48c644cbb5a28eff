import { compareTexts } from '../text/in-order.ts';

/** How many entries a snapshot lists at most. */
export const MOST_ENTRIES = 1024;

/**
 * A list short enough to print: first the entries that matter, then others, each group by path. Of the others only
 * the first ones are looked at, so that a snapshot of a large workspace stays quick.
 */
export function tellingFirst<T>(
  entries: Iterable<T>,
  matters: (entry: T) => boolean,
  pathOf: (entry: T) => string,
): T[] {
  const telling: T[] = [];
  const others: T[] = [];
  for (const entry of entries) {
    if (matters(entry)) telling.push(entry);
    else if (others.length < MOST_ENTRIES) others.push(entry);
  }
  const byPath = (a: T, b: T) => compareTexts(pathOf(a), pathOf(b));
  return [...telling.sort(byPath), ...others.sort(byPath)].slice(0, MOST_ENTRIES);
}
