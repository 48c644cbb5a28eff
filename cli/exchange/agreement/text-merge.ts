import { isUtf8 } from 'node:buffer';
import { readFileSync, statSync } from 'node:fs';
import { diff3Merge } from 'node-diff3';

/** Larger files count as binary. */
const largestText = 5 * 1024 * 1024;

/** diff3 takes cubic time on repeated lines: a longer stretch that both sides changed counts as a conflict. */
const longestStretch = 400;

type Place = [mine: number, base: number, other: number];

/** Puts the changes of two files together; nothing when one of them is no text, or they touch the same lines. */
export function mergeFiles(mine: string, base: string, other: string): string | undefined {
  const [ours, before, theirs] = [mine, base, other].map(readText);
  if (ours === undefined || before === undefined || theirs === undefined) return undefined;
  return mergeTexts(ours, before, theirs);
}

function readText(path: string): string | undefined {
  // The server may have lost a content.
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats?.isFile() || stats.size > largestText) return undefined;
  const bytes = readFileSync(path);
  return isUtf8(bytes) && !bytes.includes(0) ? bytes.toString() : undefined;
}

/** Puts the changes of two sides together; nothing when they touch the same lines. */
export function mergeTexts(mine: string, base: string, other: string): string | undefined {
  const texts = [mine, base, other].map((text) => text.split(/(?<=\n)/)) as [string[], string[], string[]];
  const merged: string[] = [];
  let from: Place = [0, 0, 0];
  const end: Place = [texts[0].length, texts[1].length, texts[2].length];
  for (const to of [...anchors(texts), end]) {
    const stretch = texts.map((lines, side) => lines.slice(from[side], to[side])) as typeof texts;
    const part = mergeStretch(stretch);
    if (!part) return undefined;
    for (const line of part) merged.push(line);
    if (to !== end) merged.push(texts[1][to[1]]!);
    from = [to[0] + 1, to[1] + 1, to[2] + 1];
  }
  return merged.join('');
}

function mergeStretch([mine, base, other]: [string[], string[], string[]]): string[] | undefined {
  const [a, o, b] = [mine, base, other].map((lines) => lines.join(''));
  if (a === o || a === b) return other;
  if (b === o) return mine;
  if (mine.length + base.length + other.length > longestStretch) return undefined;
  const parts = diff3Merge(mine, base, other, { excludeFalseConflicts: true });
  return parts.some((part) => part.conflict) ? undefined : parts.flatMap((part) => part.ok ?? []);
}

/** Lines that occur exactly once in each text, and in the same order: between them, stretches merge independently. */
function anchors(texts: [string[], string[], string[]]): Place[] {
  const [mine, base, other] = texts.map(singles) as [Map<string, number>, Map<string, number>, Map<string, number>];
  const common: Place[] = [];
  for (const [line, at] of base) {
    const [a, b] = [mine.get(line) ?? -1, other.get(line) ?? -1];
    if (a >= 0 && b >= 0) common.push([a, at, b]);
  }
  return longestRise(longestRise(common, 0), 2);
}

/** The lines that occur once, with their places, in the order of the text. */
function singles(lines: readonly string[]): Map<string, number> {
  const places = new Map<string, number>();
  const repeated = new Set<string>();
  lines.forEach((line, i) => (places.has(line) ? repeated.add(line) : places.set(line, i)));
  for (const line of repeated) places.delete(line);
  return places;
}

/** The longest increasing subsequence, by the place on one side. */
function longestRise(places: readonly Place[], side: 0 | 2): Place[] {
  /** For each length, the lowest end of a subsequence that long; `before` links each place to the one before it. */
  const ends: number[] = [];
  const before: number[] = [];
  places.forEach((place, i) => {
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (places[ends[middle]!]![side] < place[side]) low = middle + 1;
      else high = middle;
    }
    before[i] = low ? ends[low - 1]! : -1;
    ends[low] = i;
  });
  const found: Place[] = [];
  for (let i = ends.at(-1) ?? -1; i >= 0; i = before[i]!) found.push(places[i]!);
  return found.reverse();
}
