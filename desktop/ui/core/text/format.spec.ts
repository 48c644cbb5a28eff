/*
 * Pins down how sizes, counts, times, selections and colours are put into words or converted,
 * mostly at the edges where a unit, a plural or a fallback changes. Expected texts that depend on
 * the language are built with the same locale calls, so the tests hold on machines set to other
 * languages.
 */
import { colorTextFromHex, hexFromColorText } from './colour-text.ts';
import * as format from './format.ts';
import { describePathsSelection, describeSelection } from './selection-words.ts';

it('writes sizes and counts the way people read them', () => {
  // An `undefined` lets the default of two decimals apply. -1 decimals are raised to 0, so 1.5
  // rounds to 2, and a size beyond the last unit stays in it: 1024 ** 9 is 1024 YB.
  const sizes: [number, number | undefined, string][] = [
    [-1, undefined, ''],
    [0, undefined, '0 Bytes'],
    [1, undefined, '1 Bytes'],
    [1023, undefined, '1023 Bytes'],
    [1536, undefined, '1.5 KB'],
    [1536, -1, '2 KB'],
    [1048576, undefined, '1 MB'],
    [1024 ** 9, undefined, '1024 YB'],
  ];
  // Keeps the rows that come out wrong, so a failure lists them all at once.
  expect(sizes.filter(([bytes, decimals, text]) => format.formatBytes(bytes, decimals) !== text)).toEqual([]);
  // Text that is no number counts as 0, and so does "-1", which `formatBytes` itself would turn
  // into an empty text.
  expect(['', '1536', '-1', 'many'].map(format.formatByteStr)).toEqual(['0 Bytes', '1.5 KB', '0 Bytes', '0 Bytes']);
  // The arrow keeps the index of `map` from being taken for the decimals.
  const counts = [999, 1000, 1500, 999_999, 2_345_678, 1e9, 1e15].map((count) => format.formatCount(count));
  // The unit is chosen before rounding: 999,999 is below a million, so it becomes 999.999 K, which
  // rounds to 1000K and not to 1M.
  expect(counts).toEqual([(999).toLocaleString(), '1K', '1.5K', '1000K', '2.35M', '1B', '1000T']);
});

it('shortens texts between characters, and only long ones', () => {
  // Each crab takes two code units, so counting by `length` would already cut the first text.
  expect(['🦀🦀', '🦀🦀🦀'].map((text) => format.truncateString(text, 2))).toEqual(['🦀🦀', '🦀🦀...']);
});

it('says how long ago something was', () => {
  // The clock stands still, so the ages below are exact to the second.
  vi.useFakeTimers({ now: new Date(2026, 5, 20, 12) });
  const hours = 3600;
  const ago = (seconds: number) => format.formatTimeAgo(Date.now() - seconds * 1000);
  // Counts are rounded down: 119 seconds are one minute, and 143 hours, an hour short of six days,
  // are five days. A moment in the future gives a negative count and falls through to "Just now".
  expect([59, -hours, 60, 119, 3 * hours, 143 * hours].map(ago)).toEqual([
    'Just now',
    'Just now',
    '1 minute ago',
    '1 minute ago',
    '3 hours ago',
    '5 days ago',
  ]);
  // Exactly 144 hours is six days, the first age that is shown as a date.
  const old = new Date(2026, 5, 14, 12);
  expect(ago(144 * hours)).toBe(`${old.toLocaleDateString()} ${old.toLocaleTimeString()}`);
  const stamp = `${Date.now() / 1000 - 120}`;
  // "never" parses to NaN, which fails each comparison and so ends at "Just now".
  const stamped = [stamp, 'never'].map((seconds) => format.humanReadableTimeAgoRavelintTimestamp(seconds));
  expect(stamped).toEqual(['2 minutes ago', 'Just now']);
});

// An empty selection is spoken of as a single file, and a mixture of files and folders as a
// "selection".
it.each([
  [[], 'file', 'The file', false],
  [[true], 'directory', 'The directory', false],
  [[false, false], 'files', 'The files', true],
  [[true, true], 'directories', 'The directories', true],
  [[true, true, false], 'selection', 'Your selection', true],
])('speaks of a selection with folders %j', (areFolders, noun, determinedCap, plural) => {
  expect(describeSelection(areFolders)).toMatchObject({ noun, determinedCap, plural });
});

it('takes a server path with dots at its end for a folder', () => {
  expect(describePathsSelection(['//art/main/...']).determined).toBe('the directory');
});

it('turns the colour of an experiment into one of the page and back', () => {
  const violet = '(R=0.431373:G=0.270588:B=0.729412:A=1.000000)';
  // The pattern is tied to the start of the text alone, so what follows the bracket is ignored.
  // 0.431373 * 255 rounds to 110, which is 6e.
  expect(hexFromColorText(`${violet} and more`)).toBe('#6e45ba');
  expect(hexFromColorText('(R=1.5:G=0:B=0:A=1)')).toBe('#ff0000');
  // A minus sign, a missing opacity or a leading space each break the pattern and give the default
  // colour.
  const none = [null, '', '(R=-1:G=0:B=0:A=1)', '(R=1:G=0:B=0)', ` ${violet}`];
  expect(none.filter((text) => hexFromColorText(text) !== '#B39DDB')).toEqual([]);
  expect(colorTextFromHex('#6e45ba')).toBe(violet);
  // The hex digits carry no opacity, so the 0.5 is taken over from the earlier text; without one
  // it is 1, as in the line above.
  expect(colorTextFromHex('#B39DDB', '(R=0:G=0:B=0:A=0.5)')).toBe('(R=0.701961:G=0.615686:B=0.858824:A=0.500000)');
});
