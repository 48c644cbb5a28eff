import { readFile } from 'node:fs/promises';
import decode from 'heic-decode';
import { fromPixels, shrink, type Picture } from './picture.ts';

export async function draw(path: string, edge: number): Promise<Picture> {
  return await shrink(fromPixels(await decode({ buffer: await readFile(path) })), edge);
}
