import { decode } from 'blurhash';

const EDGE = 256;

/** Draws the few colours that a BlurHash holds; empty for a text that is none. */
export function blurPicture(hash: string): string {
  try {
    const canvas = document.createElement('canvas');
    canvas.width = canvas.height = EDGE;
    const surface = canvas.getContext('2d');
    if (!surface) return '';
    surface.putImageData(new ImageData(new Uint8ClampedArray(decode(hash, EDGE, EDGE)), EDGE, EDGE), 0, 0);
    return canvas.toDataURL('image/png');
  } catch {
    return '';
  }
}
