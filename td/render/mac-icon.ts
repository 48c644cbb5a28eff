import { readFile } from 'node:fs/promises';
import { open, shrink, type Picture } from './picture.ts';

/** Of the pictures that a macOS icon file holds, takes the largest that everybody can read. */
export async function draw(path: string, edge: number): Promise<Picture> {
  const file = await readFile(path);
  let best = file.subarray(0, 0);
  for (let at = 8, length = 0; at + 8 <= file.length; at += length) {
    length = Math.max(8, file.readUInt32BE(at + 4));
    const part = file.subarray(at + 8, at + length);
    if (part.toString('latin1', 1, 4) === 'PNG' && part.length > best.length) best = part;
  }
  if (!best.length) throw new Error('The file contains no icon in a current format.');
  return await shrink(open(best), edge);
}
