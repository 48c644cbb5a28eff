import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** The formats that ffmpeg may assume. Others, such as playlists, can refer to further files. */
const formats = [
  'mov,matroska,avi,flv,asf,mpeg,mpegts,mpegvideo',
  'mp3,aac,flac,ogg,wav,aiff',
  'dds_pipe,j2k_pipe,pcx_pipe,pam_pipe,pbm_pipe,pfm_pipe,pgm_pipe,ppm_pipe',
].join();

/** Renders one picture with the system's ffmpeg, which can read only this file. `before` are input options. */
export async function runFfmpeg(path: string, filter: string[], before: string[] = []): Promise<Uint8Array> {
  const quiet = ['-hide_banner', '-loglevel', 'error', '-nostdin', '-threads', '2'];
  const input = ['-protocol_whitelist', 'file', '-format_whitelist', formats, ...before, '-i', `file:${path}`];
  const output = ['-frames:v', '1', '-f', 'image2pipe', '-c:v', 'png', 'pipe:1'];
  const options = { encoding: 'buffer', maxBuffer: 64 * 1024 * 1024, windowsHide: true } as const;
  const { stdout } = await run('ffmpeg', [...quiet, ...input, ...filter, ...output], options);
  if (!stdout.length) throw new Error('ffmpeg found no picture.');
  return stdout;
}

/** A filter that scales the frame down, so that less data is passed on. */
export const within = (edge: number): string[] => [
  '-vf',
  `scale=w='min(${edge},iw)':h='min(${edge},ih)':force_original_aspect_ratio=decrease`,
];
