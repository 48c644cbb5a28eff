/** Names may hold line breaks. In a row of one line they would lie over the neighbours. */
export const inOneLine = (name: string): string => name.replace(/[\n\v\f\r\u0085\u2028\u2029]/g, '↵');

/** Whether a text fits into lines of this width, broken as a page does it: between words, and anywhere in a long one. */
export function fitsLines(text: string, lines: number, width: number, measure: (text: string) => number): boolean {
  let [used, filled] = [1, 0];
  for (const word of text.match(/[^\s-]+[\s-]*|[\s-]+/g) ?? []) {
    const needed = measure(word.trimEnd());
    if (filled && filled + needed > width) [used, filled] = [used + 1, 0];
    const broken = Math.max(0, Math.ceil(needed / width) - 1);
    used += broken;
    filled += measure(word) - broken * width;
  }
  return used <= lines;
}

/** What people take for one letter, which can be several for a program. */
export const lettersOf = (text: string): string[] =>
  Array.from(new Intl.Segmenter().segment(text), ({ segment }) => segment);

/** The blocks of Arabic, Hebrew and all other scripts that run to the left. */
const rightToLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;

/** Whether the end of a name may stand anywhere in its line. Two parts of it, one after the other, would read as nonsense. */
export const runsBothWays = (name: string): boolean => rightToLeft.test(name);

/** As much of a long name's end as tells files of one series apart. */
export const TAIL = 12;

/**
 * The two ends of a name between which its middle is left out, so that its type and number stay in sight. Undefined when
 * all of it fits.
 */
export function cutMiddle(name: string, fits: (text: string) => boolean): [string, string] | undefined {
  if (fits(name)) return undefined;
  const letters = lettersOf(name);
  const tailLength = Math.min(TAIL, letters.length >> 1);
  const tail = letters.slice(-tailLength).join('');
  let [shortest, longest] = [1, letters.length - tailLength];
  while (shortest < longest) {
    const middle = (shortest + longest + 1) >> 1;
    if (fits(`${letters.slice(0, middle).join('')}…${tail}`)) shortest = middle;
    else longest = middle - 1;
  }
  return [letters.slice(0, shortest).join('').trimEnd(), tail];
}
