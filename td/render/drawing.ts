import { readFile } from 'node:fs/promises';
import { open, shrink, type Picture } from './picture.ts';

const rootTag = /^<svg\b(?:"[^"]*"|'[^']*'|[^>"'])*>/;
const sizeAttributes = /\s(?:width|height)\s*=\s*(?:"[^"]*"|'[^']*')/g;

/** Pixels for each unit of length. */
const units: Readonly<Record<string, number>> = {
  '': 1,
  px: 1,
  in: 96,
  cm: 96 / 2.54,
  mm: 96 / 25.4,
  pt: 96 / 72,
  pc: 16,
};
/** The decoder renders larger pictures in tiles, and the whole drawing again for each. */
const LONGEST_EDGE = 2000;
/** CSS pixels per inch. */
const DENSITY = 96;
/** The density at which the decoder renders one CSS pixel as one pixel. */
const PLAIN_DENSITY = 72;
/** The default size in browsers. */
const USUAL_SIZE = { width: 300, height: 150 };

const attribute = (tag: string, name: string): string =>
  new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`).exec(tag)?.slice(1).join('') ?? '';

/** A length in pixels; nothing for relative ones such as "100%". */
function pixelsOf(length: string): number | undefined {
  const [, number, unit] = /^\s*\+?([\d.]+(?:e[+-]?\d+)?)([a-z]*)\s*$/i.exec(length) ?? [];
  return Number(number) * units[unit?.toLowerCase() ?? '']! || undefined;
}

/** The size of a drawing, and whether its `viewBox` defines the coordinates. */
async function sizeOf(root: string, drawing: Uint8Array): Promise<{ width: number; height: number; hasBox: boolean }> {
  const [, , boxWidth, boxHeight] = attribute(root, 'viewBox')
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  const [width, height] = ['width', 'height'].map((name) => pixelsOf(attribute(root, name)));
  const ratio = boxWidth! / boxHeight!;
  if (ratio > 0 && ratio < Infinity) {
    const ownWidth = width ?? (height ? height * ratio : boxWidth!);
    return { width: ownWidth, height: height ?? ownWidth / ratio, hasBox: true };
  }
  if (width && height) return { width, height, hasBox: false };
  const inked = await open(drawing).metadata();
  return {
    width: width ?? Math.max(inked.width, USUAL_SIZE.width),
    height: height ?? Math.max(inked.height, USUAL_SIZE.height),
    hasBox: false,
  };
}

/** Renders an SVG at the size of the thumbnail. From memory, so that it can't refer to other files. */
export async function draw(path: string, edge: number): Promise<Picture> {
  const bytes = await readFile(path);
  const text = bytes.toString('latin1');
  const [root] = rootTag.exec(text.slice(text.indexOf('<svg'))) ?? [];
  if (!root) return await shrink(open(bytes), edge);
  const { width, height, hasBox } = await sizeOf(root, bytes);
  const scale = (Math.min(edge, LONGEST_EDGE) * PLAIN_DENSITY) / DENSITY / Math.max(width, height);
  const size = ` width="${width * scale}" height="${height * scale}"${hasBox ? '' : ` viewBox="0 0 ${width} ${height}"`}`;
  const resized = text.replace(root, () => `<svg${size}${root.slice('<svg'.length).replace(sizeAttributes, '')}`);
  return await shrink(open(Buffer.from(resized, 'latin1'), DENSITY), edge);
}
