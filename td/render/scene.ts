import { fromPixels, shrink, type Picture } from './picture.ts';
import { rasterise } from './scene/rasterise.ts';
import { readScene } from './scene/read-scene.ts';

/** Rendered at twice the size, for smooth edges. */
export async function draw(path: string, edge: number, ownPath: string): Promise<Picture> {
  const pixels = rasterise(await readScene(path, ownPath), edge * 2);
  if (!pixels) throw new Error('The scene is empty.');
  return await shrink(fromPixels(pixels), edge);
}
