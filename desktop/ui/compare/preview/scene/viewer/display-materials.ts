import {
  CanvasTexture,
  DoubleSide,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshNormalMaterial,
  MeshStandardMaterial,
  type MeshPhongMaterial,
  type Object3D,
  RepeatWrapping,
  SRGBColorSpace,
  Texture,
} from 'three';
import { DisplayMode } from './viewer-messages.ts';

const CELLS = 8;
const CELL_EDGE = 128;

/** A board with a name in each field: it shows how a texture would lie on a surface. */
function drawTestBoard(): CanvasTexture {
  const canvas = new OffscreenCanvas(CELLS * CELL_EDGE, CELLS * CELL_EDGE);
  const context = canvas.getContext('2d')!;
  context.font = `600 ${CELL_EDGE * 0.36}px sans-serif`;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  for (let row = 0; row < CELLS; row++)
    for (let column = 0; column < CELLS; column++) {
      const isLight = (row + column) % 2 === 0;
      context.fillStyle = `hsl(${(column * 360) / CELLS} ${isLight ? 45 : 55}% ${(isLight ? 72 : 42) - row * 2.5}%)`;
      context.fillRect(column * CELL_EDGE, row * CELL_EDGE, CELL_EDGE, CELL_EDGE);
      context.fillStyle = isLight ? 'rgb(0 0 0 / 60%)' : 'rgb(255 255 255 / 80%)';
      const name = String.fromCodePoint(65 + row) + (column + 1);
      context.fillText(name, (column + 0.5) * CELL_EDGE, (row + 0.5) * CELL_EDGE);
    }
  const texture = new CanvasTexture(canvas as unknown as HTMLCanvasElement);
  texture.colorSpace = SRGBColorSpace;
  texture.wrapS = texture.wrapT = RepeatWrapping;
  texture.anisotropy = 8;
  return texture;
}

const makers: Partial<Record<DisplayMode, () => Material>> = {
  [DisplayMode.WIREFRAME]: () => new MeshBasicMaterial({ color: 0xd6dae0, wireframe: true }),
  [DisplayMode.NORMAL]: () => new MeshNormalMaterial({ side: DoubleSide }),
  [DisplayMode.UV]: () => new MeshBasicMaterial({ map: drawTestBoard(), side: DoubleSide }),
};
const made = new Map<DisplayMode, Material | null>();

/** What all surfaces wear in a display mode; null leaves them their own materials. */
export function displayMaterial(mode: DisplayMode): Material | null {
  if (!made.has(mode)) made.set(mode, makers[mode]?.() ?? null);
  return made.get(mode)!;
}

/** What means the same in materials of every age. */
const lasting = new Set(
  [
    'name transparent opacity alphaTest vertexColors color map alphaMap emissive emissiveIntensity emissiveMap',
    'normalMap normalScale bumpMap bumpScale',
  ].flatMap((names) => names.split(' ')),
);

/** Older formats describe how a surface shines. Only a material that says how rough it is takes light from all around. */
function modernise(material: Material): Material {
  // Nor do they say reliably which side of a surface is its front.
  if (!/^Mesh(Phong|Lambert)/.test(material.type)) return Object.assign(material, { side: DoubleSide });
  const values = Object.entries(material).filter(([name]) => lasting.has(name));
  const { shininess = 0 } = material as Partial<MeshPhongMaterial>;
  const roughness = Math.max(0.25, Math.sqrt(2 / (shininess + 2)));
  return new MeshStandardMaterial({ ...Object.fromEntries(values), roughness, side: DoubleSide });
}

function changeMaterials(scene: Object3D, change: (material: Material) => Material): void {
  scene.traverse((item) => {
    if (!(item instanceof Mesh)) return;
    const own = item.material as Material | Material[];
    item.material = Array.isArray(own) ? own.map(change) : change(own);
  });
}

/** Lets a scene of an older format be lit like one of today. */
export const moderniseMaterials = (scene: Object3D): void => changeMaterials(scene, modernise);

/** A texture without a picture is black. Without the texture a surface has the colour of its material. */
export function forgetLostTextures(scene: Object3D): void {
  changeMaterials(scene, (material) => {
    const lost = Object.entries(material).filter(([, value]) => value instanceof Texture && !value.image);
    if (!lost.length) return material;
    return Object.assign(material, Object.fromEntries(lost.map(([name]) => [name, null])), { needsUpdate: true });
  });
}
