import {
  CompressedCubeTexture,
  type CompressedTextureImageData,
  HalfFloatType,
  LinearFilter,
  LinearMipmapLinearFilter,
  RGBAFormat,
} from 'three';
import { NUMBERS_A_POINT, SIDE_EDGES, SIDES } from './environment-format.ts';

/** Makes an environment for the graphics card, which takes it as it is. */
export function readEnvironment(content: ArrayBuffer): CompressedCubeTexture {
  const sides = Array.from({ length: SIDES }, () => ({
    width: SIDE_EDGES[0],
    height: SIDE_EDGES[0],
    mipmaps: [] as { width: number; height: number; data: Uint16Array }[],
  }));
  let at = 0;
  for (const edge of SIDE_EDGES)
    for (const { mipmaps } of sides) {
      const data = new Uint16Array(content, at, edge ** 2 * NUMBERS_A_POINT);
      mipmaps.push({ width: edge, height: edge, data });
      at += data.byteLength;
    }
  const texture = new CompressedCubeTexture(
    sides as unknown as CompressedTextureImageData[],
    RGBAFormat as never,
    HalfFloatType,
  );
  texture.magFilter = LinearFilter;
  texture.minFilter = LinearMipmapLinearFilter;
  // The blurred sides are for rough surfaces, not for distant ones.
  texture.isPMREMTexture = true;
  texture.needsUpdate = true;
  return texture;
}
