import { readFile } from 'node:fs/promises';
import { open, shrink, type Picture } from './picture.ts';

/** Draws vectors at the size in which they are shown. From memory, they can name no other file. */
export async function draw(path: string, edge: number): Promise<Picture> {
  const text = await readFile(path);
  const { width, height } = await open(text).metadata();
  const density = (72 * edge) / Math.max(width, height, 1);
  return await shrink(open(text, Math.min(Math.max(density, 1), 10_000)), edge);
}
