import { readFile } from 'node:fs/promises';
import { RGB_S3TC_DXT1_Format, RGBA_S3TC_DXT5_Format, RGBAFormat } from 'three';
import { DDSLoader } from 'three/addons/loaders/DDSLoader.js';
import { TGALoader } from 'three/addons/loaders/TGALoader.js';
import { draw as drawByFfmpeg } from './odd-picture.ts';
import { fromPixels, shrink, type Picture, type Pixels } from './picture.ts';

/** Unpacks an RGB565 colour. */
const unpack = (color: number): number[] => [
  ((color >> 11) * 255) / 31,
  (((color >> 5) & 63) * 255) / 63,
  ((color & 31) * 255) / 31,
];

/** Interpolates: `share` of the first, the rest of the second. */
const mix = (one: number[], other: number[], share: number): number[] =>
  one.map((value, at) => value * share + other[at]! * (1 - share));

/**
 * Decodes S3TC (DXT1, 3 and 5): blocks of 4 × 4 pixels with two colours, and for each pixel an index between them. DXT3
 * and DXT5 have an alpha block before the colours.
 */
function unpackBlocks({ data, width, height }: Pixels, format: number): Pixels {
  const pixels = new Uint8ClampedArray(width * height * 4);
  const view = new DataView(data.buffer, data.byteOffset, data.byteLength);
  const isSmall = format === RGB_S3TC_DXT1_Format;
  let at = 0;
  for (let top = 0; top < height; top += 4)
    for (let left = 0; left < width; left += 4, at += isSmall ? 8 : 16) {
      const opacities = isSmall ? undefined : opacitiesOf(view, at, format);
      const colors = at + (isSmall ? 0 : 8);
      const [first, second] = [view.getUint16(colors, true), view.getUint16(colors + 2, true)];
      const [one, other] = [unpack(first), unpack(second)];
      const isClear = isSmall && first <= second;
      const palette = isClear
        ? [one, other, mix(one, other, 1 / 2), [0, 0, 0]]
        : [one, other, mix(one, other, 2 / 3), mix(one, other, 1 / 3)];
      for (let pixel = 0; pixel < 16; pixel++) {
        const [x, y] = [left + (pixel & 3), top + (pixel >> 2)];
        if (x >= width || y >= height) continue;
        const choice = (view.getUint8(colors + 4 + (pixel >> 2)) >> ((pixel & 3) * 2)) & 3;
        const to = (y * width + x) * 4;
        for (let channel = 0; channel < 3; channel++) pixels[to + channel] = palette[choice]![channel]!;
        pixels[to + 3] = opacities ? opacities[pixel]! : isClear && choice === 3 ? 0 : 255;
      }
    }
  return { data: pixels, width, height };
}

function opacitiesOf(view: DataView, at: number, format: number): number[] {
  const pixels = Array.from({ length: 16 }, (_, pixel) => pixel);
  if (format !== RGBA_S3TC_DXT5_Format)
    return pixels.map((pixel) => ((view.getUint8(at + (pixel >> 1)) >> ((pixel & 1) * 4)) & 15) * 17);
  const [first, second] = [view.getUint8(at), view.getUint8(at + 1)];
  const steps = first > second ? 7 : 5;
  const between = Array.from(
    { length: steps - 1 },
    (_, step) => (first * (steps - 1 - step) + second * (step + 1)) / steps,
  );
  const palette = [first, second, ...between, 0, 255];
  // Three bits for each pixel, so that eight of them fill three bytes.
  const choices = [2, 5].map((from) => view.getUint16(at + from, true) | (view.getUint8(at + from + 2) << 16));
  return pixels.map((pixel) => palette[(choices[pixel >> 3]! >> ((pixel & 7) * 3)) & 7]!);
}

/** DDS and TGA textures. Rarer compressions are left to ffmpeg. */
export async function draw(path: string, edge: number): Promise<Picture> {
  const { buffer, byteOffset, length } = await readFile(path);
  const bytes = buffer.slice(byteOffset, byteOffset + length) as ArrayBuffer;
  if (!Buffer.from(bytes, 0, 4).equals(Buffer.from('DDS ')))
    return await shrink(fromPixels(new TGALoader().parse(bytes) as Pixels), edge);
  const { mipmaps, format } = new DDSLoader().parse(bytes, true) as unknown as { mipmaps: Pixels[]; format: number };
  // Takes the smallest mipmap that is large enough.
  const picture = mipmaps.findLast(({ width, height }) => Math.max(width, height) >= edge) ?? mipmaps[0];
  if (picture && format === RGBAFormat) return await shrink(fromPixels(picture), edge);
  const isKnown = format >= RGB_S3TC_DXT1_Format && format <= RGBA_S3TC_DXT5_Format;
  return picture && isKnown
    ? await shrink(fromPixels(unpackBlocks(picture, format)), edge)
    : await drawByFfmpeg(path, edge);
}
