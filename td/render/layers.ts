import { readFile } from 'node:fs/promises';
import { crc32, deflateSync } from 'node:zlib';
import { initializeCanvas, readPsd, type PixelData } from 'ag-psd';
import type { Sharp } from 'sharp';
import { fromLinear } from './light-values.ts';
import { fromPixels, open, shrink, type Picture } from './picture.ts';

initializeCanvas(
  () => {
    throw new Error('Only flattened pictures can be read.');
  },
  (width, height) => ({ width, height, data: new Uint8ClampedArray(width * height * 4) }) as ImageData,
);

/** Converts channels of 16 bits, and of 32 bits with linear light, to 8 bits. */
function toBytes({ data }: PixelData): Uint8Array | Uint8ClampedArray {
  if (data instanceof Uint16Array) return Uint8Array.from(data, (value) => value >> 8);
  if (data instanceof Float32Array)
    return Uint8Array.from(data, (value, at) => (at % 4 === 3 ? value * 255 : fromLinear(value)));
  return data as Uint8Array;
}

/** The colour mode of screens, as the format numbers it. */
const rgb = 3;

/** Has a picture read in its own colour space, by way of a PNG file with the profile in it, behind its head. */
async function withProfile(picture: Sharp, profile: Uint8Array): Promise<Sharp> {
  const png = await picture.png({ compressionLevel: 0 }).toBuffer();
  const chunk = Buffer.concat([Buffer.from('iCCPicc\0\0'), deflateSync(profile)]);
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(chunk.length - 4);
  sum.writeUInt32BE(crc32(chunk));
  return open(Buffer.concat([png.subarray(0, 33), length, chunk, sum, png.subarray(33)]));
}

/** Uses the flattened picture that the file has beside its layers. */
export async function draw(path: string, edge: number): Promise<Picture> {
  const { imageData, imageResources, colorMode, bitsPerChannel } = readPsd(await readFile(path), {
    skipLayerImageData: true,
    skipLinkedFilesData: true,
    useImageData: true,
    useRawThumbnail: true,
  });
  if (imageData) {
    const picture = fromPixels({ data: toBytes(imageData), width: imageData.width, height: imageData.height });
    const profile = imageResources?.iccProfile;
    // The pixels of other modes, and linear light, have been converted already.
    if (!profile || colorMode !== rgb || bitsPerChannel === 32) return await shrink(picture, edge);
    const small = picture.resize({ width: edge, height: edge, fit: 'inside', withoutEnlargement: true });
    return await shrink(await withProfile(small, profile), edge);
  }
  const small = imageResources?.thumbnailRaw;
  if (!small) throw new Error('The file contains only layers.');
  return await shrink(open(small.data), edge);
}
