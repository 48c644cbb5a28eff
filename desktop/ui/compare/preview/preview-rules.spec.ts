/*
 * Checks the rules behind the facts, sliders and histogram of the preview, and which SVG drawings
 * count as plain. PNG files are put together byte by byte from small helpers, so that a test can
 * leave out, cut or reorder chunks. Tests that need a real file write it into the home folder of
 * an installed node host.
 */
import { utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { installNodeHost } from '../../testing/node-host.ts';
import { ImageDisplay, imageSliders } from './image/image-display.ts';
import { countChannels, scaleOf } from './image/image-histogram.ts';
import { imageFactRows, loadImageInfo } from './image/image-info.ts';
import { plainDrawing } from './image/plain-drawing.ts';
import { readPngHeader } from './image/png-header.ts';
import { countText, loadTextInfo, textFactRows } from './text/text-facts.ts';

/** A chunk of a PNG file; nobody looks at its check sum. */
function chunk(type: string, ...data: (number | string)[]): Buffer {
  // A number becomes one byte, a string its UTF-8 bytes, so a zero between two strings serves as
  // the separator.
  const content = Buffer.concat(data.map((part) => (typeof part === 'string' ? Buffer.from(part) : Buffer.of(part))));
  const length = Buffer.alloc(4);
  // The length counts the content alone, without the type and the check sum.
  length.writeUInt32BE(content.length);
  return Buffer.concat([length, Buffer.from(type), content, Buffer.alloc(4)]);
}
const png = (...chunks: Buffer[]): Buffer => Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), ...chunks]);
const header = (depth: number, color: number, interlace = 0): Buffer =>
  chunk('IHDR', 0, 0, 2, 0, 0, 0, 0, 9, depth, color, 0, 0, interlace);
/**
 * 0x0b13 is 2835 dots for each unit. Unit 1 is the metre, and 2835 × 0.0254 is about 72 dots an
 * inch; with unit 0 no density may be reported.
 */
const densities = (unit: number): Buffer => chunk('pHYs', 0, 0, 0x0b, 0x13, 0, 0, 0x0b, 0x13, unit);

const plain = { width: 512, height: 9, bitDepth: 8, colorType: 'RGB', hasAlpha: false, interlaced: false };

// Gamma is stored as its inverse times 100000: 0xb18f is 45455, and 1 / 0.45455 gives 2.2.
// Densities behind IEND must not count, and a file without the PNG signature gives no facts at
// all.
it.each([
  ['a plain picture', png(header(8, 2)), plain],
  ['72 dots an inch', png(header(8, 2), densities(1)), { ...plain, dpiX: 72, dpiY: 72 }],
  ['no known unit', png(header(8, 2), densities(0)), plain],
  ['the usual gamma', png(header(8, 2), chunk('gAMA', 0, 0, 0xb1, 0x8f)), { ...plain, gamma: 2.2 }],
  ['an odd kind', png(header(16, 5, 1)), { ...plain, bitDepth: 16, colorType: 'Unknown (5)', interlaced: true }],
  ['something behind its end', png(header(8, 2), chunk('IEND'), densities(1)), plain],
  ['another format', Buffer.from('GIF89a'.repeat(9)), undefined],
])('reads the head of a PNG file with %s', (_, bytes, facts) => {
  expect(readPngHeader(bytes).facts).toEqual(facts);
});

it('reads the texts in a PNG file, and none of those that are packed', () => {
  // In tEXt, 0xe9 is a Latin-1 é, while iTXt holds UTF-8. The chunk without a zero after its
  // keyword is dropped. The 1 behind the keyword of Notes marks its text as packed, so only a
  // placeholder appears.
  const texts = [
    chunk('tEXt', 'Author', 0, 0xe9),
    chunk('tEXt', 'no end'),
    chunk('iTXt', 'Title', 0, 0, 0, 'de', 0, 'Titel', 0, 'Hafen – Dämmerung'),
    chunk('iTXt', 'Notes', 0, 1, 0, 0, 0, 'xyz'),
  ];
  expect(readPngHeader(png(header(8, 6), ...texts)).textEntries).toEqual([
    { keyword: 'Author', text: 'é' },
    { keyword: 'Title', text: 'Hafen – Dämmerung' },
    { keyword: 'Notes', text: '(compressed)' },
  ]);
});

it('tells of a picture what its file says, and of a broken one what the disk says', async () => {
  const folder = installNodeHost().boot.home;
  const rowsOf = async (name: string, bytes: Buffer) => {
    const path = join(folder, name);
    writeFileSync(path, bytes);
    utimesSync(path, 0, 0);
    const rows = imageFactRows((await loadImageInfo(path, name.split('.')[1]!))!);
    return rows.filter(([label, value]) => value && label !== 'Modified').map((row) => row.join(': '));
  };
  const permissions = 'Permissions: Read / Write';
  // 33 bytes are 8 of signature and 25 of IHDR: length 4, type 4, content 13, check sum 4.
  expect(await rowsOf('a.png', png(header(8, 6)))).toEqual([
    'Dimensions: 512 × 9 px',
    'File Size: 33 Bytes',
    'Color Mode: RGBA',
    'Bit Depth: 8-bit',
    'Transparency: Yes',
    'Interlaced: No',
    permissions,
  ]);
  // It ends in the middle of its height.
  expect(await rowsOf('cut.png', png(header(8, 6)).subarray(0, 22))).toEqual(['File Size: 22 Bytes', permissions]);
  // A broken file still has facts from the disk, a file that isn't there has none.
  expect(await loadImageInfo(join(folder, 'gone.png'), 'png')).toBeNull();
});

it('applies filters in the order in which their sliders were first moved', () => {
  const display = new ImageDisplay();
  const move = (label: string, value: number) =>
    display.changeImageSlider(
      imageSliders.find((slider) => slider.label === label)!,
      value,
    );
  expect(display.filter()).toBe('');
  move('Saturate', 120);
  move('Hue Rotate', -20);
  move('Saturate', 140);
  // Saturate keeps its first place although it was moved again after Hue Rotate; only its value
  // changes from 120 to 140.
  expect(display.filter()).toBe('saturate(140%) hue-rotate(-20deg)');
  display.resetImageSliders();
  expect([display.filter(), Object.values(display.sliderValues())]).toEqual(['', [50, 100, 100, 0, 0]]);
});

it('counts colours without letting pure black and white set the scale', () => {
  const counts = countChannels(Uint8ClampedArray.of(0, 7, 255, 9, 0, 7, 255, 9, 0, 3, 255, 9));
  // The three pixels have red 0 three times, green 7 twice and 3 once, and blue 255 three times.
  // The scale is 2, from green, because the threes at 0 and 255 are left out.
  expect([counts[0][0], counts[1][7], counts[1][3], counts[2][255], scaleOf(counts)]).toEqual([3, 2, 1, 3, 2]);
});

// Lines, words and characters, in this order. A closing line break starts another line, so even an
// empty text has one. The crab takes two UTF-16 units, which makes nine characters in the last
// text.
it.each([
  ['a b\nc\n', [3, 3, 6]],
  ['', [1, 0, 0]],
  ['  🦀\tü \r\n', [2, 2, 9]],
])('counts %j', (text, counts) => {
  // Compares by position, so the order of the properties that countText returns matters here.
  expect(Object.values(countText(text))).toEqual(counts);
});

it('counts no text that is larger than five megabytes', async () => {
  const path = join(installNodeHost().boot.home, 'ship.log');
  const labels = async (size: number) => {
    writeFileSync(path, Buffer.alloc(size, 'x'));
    return textFactRows((await loadTextInfo(path, 'log'))!).flatMap(([label, value]) => (value ? [label] : []));
  };
  const all = ['Type', 'File Size', 'Lines', 'Words', 'Characters', 'Modified', 'Permissions'];
  expect(await labels(5 * 2 ** 20)).toEqual(all);
  // Exactly five megabytes are still counted. One byte more loses the three rows from index 2 on:
  // Lines, Words and Characters.
  expect(await labels(5 * 2 ** 20 + 1)).toEqual(all.toSpliced(2, 3));
});

// Refused are images, style sheets, filters and references by url, also when an escape or a
// character reference hides a letter of it. So are drawings that cost much to paint, such as tiny
// dashes on a very long line or 5000 shapes, and markup that is not closed.
it.each([
  ['<path fill="#e44" d="M2 2h9v9z"/><g transform="scale(2)"><circle r="3"/></g>', true],
  ['<image href="data:image/svg+xml,..."/>', false],
  ['<style>path { mask: url(#a) }</style><path d="M2 2h9v9z"/>', false],
  ['<path fill="url(#a)" d="M2 2h9v9z"/>', false],
  ['<path fill="\\75 rl(#a)" d="M2 2h9v9z"/>', false],
  ['<path fill="&#117;rl(#a)" d="M2 2h9v9z"/>', false],
  ['<path style="filter: blur(9px)" d="M2 2h9v9z"/>', false],
  ['<path stroke-dasharray="0.001" d="M0 0h9999999"/>', false],
  ['<path d="M2 2h9v9z"/>'.repeat(5000), false],
  ['<path>', false],
])('takes %.60s for plain: %s', (content, isPlain) => {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9">${content}</svg>`;
  expect(plainDrawing(drawing) !== undefined).toBe(isPlain);
  // With a document type that declares an entity, even the drawings that were plain above are
  // refused.
  expect(plainDrawing(`<!DOCTYPE svg [<!ENTITY a "b">]>${drawing}`)).toBeUndefined();
});
