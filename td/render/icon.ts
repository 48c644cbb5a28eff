import { readFile } from 'node:fs/promises';
import decodeIco from 'decode-ico';
import { fromPixels, open, shrink, type Picture } from './picture.ts';

/** Of the sizes that an icon file holds, takes the smallest that fills the square, else the largest. */
export async function drawIcon(file: Uint8Array, edge: number): Promise<Picture> {
  const sizes = decodeIco(file).sort((a, b) => a.width - b.width || a.bpp - b.bpp);
  const best = sizes.findLast(({ width }) => width === sizes.find((size) => size.width >= edge)?.width) ?? sizes.at(-1);
  if (!best) throw new Error('The file contains no icon.');
  return await shrink(best.type === 'png' ? open(best.data) : fromPixels(best), edge);
}

export const draw = async (path: string, edge: number): Promise<Picture> => drawIcon(await readFile(path), edge);
