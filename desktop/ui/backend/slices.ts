/** How long a slice may hold the window. */
const SLICE_MS = 12;
/** Entries between two looks at the clock. */
const STRIDE = 500;

/** Long work that can rest at every `yield`. */
export type SlicedWork<T> = Generator<void, T>;

/** Runs long work in slices, between which the window draws and listens. */
export async function inSlices<T>(work: SlicedWork<T>): Promise<T> {
  for (;;) {
    const end = performance.now() + SLICE_MS;
    do {
      const step = work.next();
      if (step.done) return step.value;
    } while (performance.now() < end);
    await new Promise((resolve) => setTimeout(resolve));
  }
}

/** Sorts as `toSorted` does. */
export function* sortedInSlices<T>(items: readonly T[], compare: (a: T, b: T) => number): SlicedWork<T[]> {
  let runs: T[][] = [];
  for (let at = 0; at < items.length; at += STRIDE) {
    runs.push(items.slice(at, at + STRIDE).sort(compare));
    yield;
  }
  while (runs.length > 1) {
    const longer: T[][] = [];
    for (let at = 0; at < runs.length; at += 2) {
      const next = runs[at + 1];
      longer.push(next ? yield* merged(runs[at]!, next, compare) : runs[at]!);
    }
    runs = longer;
  }
  return runs[0] ?? [];
}

function* merged<T>(a: T[], b: T[], compare: (a: T, b: T) => number): SlicedWork<T[]> {
  // Most lists come nearly sorted.
  if (compare(a.at(-1)!, b[0]!) <= 0) return a.concat(b);
  const result: T[] = [];
  for (let [i, j] = [0, 0]; i < a.length || j < b.length;) {
    const takesFirst = j === b.length || (i < a.length && compare(a[i]!, b[j]!) <= 0);
    result.push(takesFirst ? a[i++]! : b[j++]!);
    if (result.length % STRIDE === 0) yield;
  }
  return result;
}
