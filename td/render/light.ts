import { readFile } from 'node:fs/promises';
import { DataUtils, FloatType } from 'three';
import { EXRLoader } from 'three/addons/loaders/EXRLoader.js';
import { HDRLoader } from 'three/addons/loaders/HDRLoader.js';
import { fromLinear } from './light-values.ts';
import { fromPixels, shrink, type Picture } from './picture.ts';

const halfFloats = Float32Array.from({ length: 65_536 }, (_, bits) => DataUtils.fromHalfFloat(bits));

/** Tone mapping for HDR pictures: bright parts approach white instead of being clipped. */
const shade = (light: number): number => fromLinear(1 - Math.exp(-Math.max(light, 0)));

export async function draw(path: string, edge: number): Promise<Picture> {
  const file = await readFile(path);
  const bytes = file.buffer.slice(file.byteOffset, file.byteOffset + file.length);
  const isExr = file[0] === 0x76;
  const light = isExr ? new EXRLoader().parse(bytes) : new HDRLoader().parse(bytes);
  const { data, width, height } = light as { data: Uint16Array | Float32Array; width: number; height: number };
  const read = light.type === FloatType ? (at: number) => data[at]! : (at: number) => halfFloats[data[at]!]!;
  // Averages blocks in linear light, which is fast and keeps small bright spots visible.
  const block = Math.max(1, Math.floor(Math.max(width, height) / (2 * edge)));
  const [columns, rows] = [Math.floor(width / block), Math.floor(height / block)];
  const pixels = new Uint8ClampedArray(columns * rows * 4);
  for (let row = 0, to = 0; row < rows; row++)
    for (let column = 0; column < columns; column++, to += 4)
      for (let channel = 0; channel < 4; channel++) {
        let sum = 0;
        for (let y = 0; y < block; y++) {
          const line = isExr ? height - 1 - row * block - y : row * block + y;
          for (let x = 0, at = (line * width + column * block) * 4 + channel; x < block; x++, at += 4) sum += read(at);
        }
        const mean = sum / block ** 2;
        pixels[to + channel] = channel === 3 ? 255 * mean : shade(mean);
      }
  return await shrink(fromPixels({ data: pixels, width: columns, height: rows }), edge);
}
