import sharp, { type Sharp } from 'sharp';

/** A small encoded picture. */
export interface Picture {
  type: 'jpg' | 'png';
  bytes: Uint8Array;
}

/** Unpacked pixels, four bytes each, from the top left. */
export interface Pixels {
  data: Uint8Array | Uint8ClampedArray;
  width: number;
  height: number;
}

// One thread each: there are several drawing processes already.
sharp.concurrency(1);
sharp.cache(false);

/** Opens damaged files too, and of any size: the process has limits of time and memory. */
export function open(input: string | Uint8Array, density?: number): Sharp {
  return sharp(input, { failOn: 'none', limitInputPixels: false, sequentialRead: true, ...(density && { density }) });
}

export function fromPixels({ data, width, height }: Pixels): Sharp {
  return sharp(data, { raw: { width, height, channels: 4 } });
}

/** Unpacks a picture as far as it fits into a square of `edge` pixels; small ones keep their size. */
export async function unpack(image: Sharp, edge: number): Promise<Pixels> {
  const { data, info } = await image
    .resize({ width: edge, height: edge, fit: 'inside', withoutEnlargement: true })
    .toColourspace('srgb')
    .ensureAlpha()
    .raw({ depth: 'uchar' })
    .toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height };
}

/** The same, packed again for people to see. */
export async function shrink(image: Sharp, edge: number): Promise<Picture> {
  const pixels = await unpack(image.autoOrient(), edge);
  const small = fromPixels(pixels);
  const [thinnest, thickest] = opacities(pixels.data);
  if (!thickest) throw new Error('The picture is empty.');
  return thinnest === 255
    ? { type: 'jpg', bytes: await small.removeAlpha().jpeg({ quality: 85 }).toBuffer() }
    : { type: 'png', bytes: await small.png({ compressionLevel: 5 }).toBuffer() };
}

function opacities(data: Pixels['data']): [lowest: number, highest: number] {
  let [lowest, highest] = [255, 0];
  for (let at = 3; at < data.length; at += 4) {
    lowest = Math.min(lowest, data[at]!);
    highest = Math.max(highest, data[at]!);
  }
  return [lowest, highest];
}
