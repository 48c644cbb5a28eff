// The few browser APIs that the loaders of 3D scenes need: image elements and blob URLs.
import { resolveObjectURL } from 'node:buffer';
import sharp from 'sharp';
import { unpack } from '../picture.ts';

/** Textures larger than this can't be seen on a small picture. */
const textureEdge = 512;

const loading = new Set<Promise<void>>();

/** Waits until all pictures that the scene asked for have arrived. */
export async function allPicturesLoaded(): Promise<void> {
  while (loading.size) await Promise.all(loading);
}

/** An image element that keeps its unpacked pixels. */
class LoadedImage extends EventTarget {
  width = 0;
  height = 0;
  data: Uint8Array | undefined;

  set src(address: string) {
    const work = this.#load(address).finally(() => loading.delete(work));
    loading.add(work);
  }

  async #load(address: string): Promise<void> {
    try {
      const content = resolveObjectURL(address) ?? (await (await fetch(address)).blob());
      Object.assign(this, await unpack(sharp(await content.arrayBuffer(), { failOn: 'none' }), textureEdge));
      this.dispatchEvent(new Event('load'));
    } catch {
      this.dispatchEvent(new Event('error'));
    }
  }
}

Object.assign(globalThis, {
  self: globalThis,
  ProgressEvent: Event,
  document: { createElementNS: () => new LoadedImage() },
});

/**
 * Some loaders take the aspect ratio of cameras from `window`. Defined only meanwhile: others would assume a browser.
 */
export function withWindow<T>(read: () => T): T {
  Object.assign(globalThis, { window: { innerWidth: 1, innerHeight: 1 } });
  try {
    return read();
  } finally {
    Reflect.deleteProperty(globalThis, 'window');
  }
}
