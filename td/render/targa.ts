import { readFile } from 'node:fs/promises';
import { TGALoader } from 'three/addons/loaders/TGALoader.js';
import { fromPixels, shrink, type Picture, type Pixels } from './picture.ts';

export async function draw(path: string, edge: number): Promise<Picture> {
  const { buffer, byteOffset, length } = await readFile(path);
  const picture = new TGALoader().parse(buffer.slice(byteOffset, byteOffset + length) as ArrayBuffer);
  return await shrink(fromPixels(picture as Pixels), edge);
}
