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
/** The decoder draws a larger one in pieces, and all of it anew for each. */
const LONGEST_EDGE = 2000;
/** The only density at which a drawing's millimetres and its pixels keep to each other. */
const DENSITY = 96;
/** The decoder draws one pixel as one here. */
const PLAIN_DENSITY = 72;
/** What browsers give a drawing that doesn't say its size. */
const USUAL_SIZE = { width: 300, height: 150 };

const attribute = (tag: string, name: string): string =>
  new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`).exec(tag)?.slice(1).join('') ?? '';

/** A length in pixels; nothing for one that depends on what is around the drawing. */
function pixelsOf(length: string): number | undefined {
  const [, number, unit] = /^\s*\+?([\d.]+(?:e[+-]?\d+)?)([a-z]*)\s*$/i.exec(length) ?? [];
  return Number(number) * units[unit?.toLowerCase() ?? '']! || undefined;
}

/** How large a drawing wants to be, and whether that is also how far its own coordinates reach. */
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

/** Draws vectors at the size in which they are shown. From memory, they can name no other file. */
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
