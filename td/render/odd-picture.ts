import { open, shrink, type Picture } from './picture.ts';
import { runFfmpeg, within } from './run-ffmpeg.ts';

/** Textures and old formats that only ffmpeg reads. */
export async function draw(path: string, edge: number): Promise<Picture> {
  return await shrink(open(await runFfmpeg(path, within(edge))), edge);
}
