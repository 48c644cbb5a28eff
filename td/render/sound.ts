import { open, shrink, type Picture } from './picture.ts';
import { runFfmpeg } from './run-ffmpeg.ts';

/** Draws the waveform of the first five minutes. */
export async function draw(path: string, edge: number): Promise<Picture> {
  const [width, height] = [edge, Math.round(edge / 2)];
  const wave = `aformat=channel_layouts=mono,showwavespic=s=${width}x${height}:colors=0x8db9f2`;
  return await shrink(open(await runFfmpeg(path, ['-filter_complex', wave], ['-t', '300'])), edge);
}
