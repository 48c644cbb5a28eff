/** The height of a row of the history, unless its version belongs to many changelists. */
export const VERSION_ROW_HEIGHT = 68;

/** In pixels. Letters differ in width, so this is what the tag of a changelist takes at most. */
const widthOf = (change: string): number => 37 + 6.5 * change.length;
const TAG_GAP = 2;
const TAG_LINE = 20;
/** What the age and the buttons of a row take. */
const BESIDE_TAGS = 150;
/** More than this would leave the message no room. */
const WIDEST_BESIDE = 120;

/** How tall a row is that has this much room from its message to its end, so that every changelist shows. */
export function rowHeight(changes: readonly string[], room: number): number {
  const widths = changes.map(widthOf);
  const together = widths.reduce((sum, width) => sum + width + TAG_GAP, 0);
  if (widths.length < 2 || together <= Math.min(room - BESIDE_TAGS, WIDEST_BESIDE)) return VERSION_ROW_HEIGHT;
  let [lines, left] = [0, 0];
  for (const width of widths) {
    if (!lines || width > left) [lines, left] = [lines + 1, room];
    left -= width + TAG_GAP;
  }
  return VERSION_ROW_HEIGHT + lines * TAG_LINE;
}

/** Where each row begins, and the last one ends. */
export function topsOf(heights: readonly number[]): number[] {
  const tops = [0];
  for (const height of heights) tops.push(tops.at(-1)! + height);
  return tops;
}
