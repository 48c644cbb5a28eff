import type { Stats } from 'node:fs';

/** Changes whenever one of a file's times does. */
export const stampOf = (stats: Pick<Stats, 'mtimeMs' | 'ctimeMs'>): number => stats.mtimeMs + stats.ctimeMs;

/** Within one tick of the disk's clock, this many milliseconds, a file can change twice and show the same time. */
const tickOf = ({ ctimeMs }: Stats): number => (ctimeMs % 1000 ? 30 : 2100);

export const mayChangeUnseen = (stats: Stats): boolean => Date.now() - stats.ctimeMs < tickOf(stats);

/**
 * Programs that have a large file in their memory can change it without a trace, until the system has brought their
 * last change to the disk. It does that by itself within half a minute.
 */
export const mayBeMapped = ({ size, ctimeMs }: Stats): boolean => size > 16_384 && Date.now() - ctimeMs < 60_000;

/** Waits until another change leaves another time on the file. */
export function letTickPass(stats: Stats): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, tickOf(stats));
}

/** Whether a file is untouched between two looks at it. */
export function isSame(one: Stats, other: Stats): boolean {
  return (
    one.ino === other.ino && one.size === other.size && one.mtimeMs === other.mtimeMs && one.ctimeMs === other.ctimeMs
  );
}
