import { open, shrink, type Picture } from './picture.ts';
import { runFfmpeg, within } from './run-ffmpeg.ts';

/** Many films begin black: takes the picture after two seconds, or the first one of a short film. */
export async function draw(path: string, edge: number): Promise<Picture> {
  const later = runFfmpeg(path, within(edge), ['-ss', '2']);
  return await shrink(open(await later.catch(() => runFfmpeg(path, within(edge)))), edge);
}
