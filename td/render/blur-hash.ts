import { encode } from 'blurhash';
import { open, type Picture } from './picture.ts';

/** The hash has only a few colours, so a tiny picture is enough. */
const edge = 32;

/** Computes the blur hash of a picture, with more components along its longer side. */
export async function blurHash({ bytes }: Picture): Promise<string> {
  const { data, info } = await open(bytes)
    .resize({ width: edge, height: edge, fit: 'inside' })
    .flatten({ background: '#17181b' })
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  const [columns, rows] = info.width >= info.height ? [4, 3] : [3, 4];
  return encode(new Uint8ClampedArray(data), info.width, info.height, columns, rows);
}
