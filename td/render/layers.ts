import { readFile } from 'node:fs/promises';
import { initializeCanvas, readPsd, type PixelData } from 'ag-psd';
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

/** Uses the flattened picture that the file has beside its layers. */
export async function draw(path: string, edge: number): Promise<Picture> {
  const { imageData, imageResources } = readPsd(await readFile(path), {
    skipLayerImageData: true,
    skipLinkedFilesData: true,
    useImageData: true,
    useRawThumbnail: true,
  });
  if (imageData)
    return await shrink(
      fromPixels({ data: toBytes(imageData), width: imageData.width, height: imageData.height }),
      edge,
    );
  const small = imageResources?.thumbnailRaw;
  if (!small) throw new Error('The file contains only layers.');
  return await shrink(open(small.data), edge);
}
