import { once } from 'node:events';
import type { AppWindow } from './app-window.ts';

const size = 64;

/** Renders the page's icon in the format of _NET_WM_ICON: width, height, then the pixels as ARGB. */
const script = `(async () => {
  if (document.readyState === 'loading') await new Promise((go) => addEventListener('DOMContentLoaded', go));
  const link = document.querySelector('link[rel=icon]');
  if (!link) return undefined;
  const picture = await createImageBitmap(await (await fetch(link.href)).blob());
  const context = new OffscreenCanvas(${size}, ${size}).getContext('2d');
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, ${size}, ${size});
  const { data } = context.getImageData(0, 0, ${size}, ${size});
  const pixels = Array.from({ length: data.length / 4 }, (_, i) => {
    const [red, green, blue, alpha] = data.subarray(4 * i, 4 * i + 4);
    return ((alpha << 24) | (red << 16) | (green << 8) | blue) >>> 0;
  });
  return [${size}, ${size}, ...pixels];
})()`;

export async function iconOf(window: AppWindow): Promise<number[] | undefined> {
  if (!window.loaded) await once(window, 'loaded');
  return (await window.evaluate(script))['value'] as number[] | undefined;
}
