import { readFile } from 'node:fs/promises';
import { decode } from 'bmp-ts';
import { fromPixels, shrink, type Picture } from './picture.ts';

export async function draw(path: string, edge: number): Promise<Picture> {
  const { data, width, height, bitPP } = decode(await readFile(path), { toRGBA: true });
  // Only 32-bit bitmaps can have an alpha channel, and many leave it at 0.
  const transparent = bitPP === 32 && data.some((value, at) => at % 4 === 3 && value > 0);
  if (!transparent) for (let at = 3; at < data.length; at += 4) data[at] = 255;
  return await shrink(fromPixels({ data, width, height }), edge);
}
