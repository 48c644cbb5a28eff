import { BufferAttribute, BufferGeometry, Matrix4, Mesh, Points, Vector2, Vector3 } from 'three';
import type { Material, MeshStandardMaterial, Object3D, Texture } from 'three';
import { fromLinear, toLinear } from '../light-values.ts';
import type { Pixels } from '../picture.ts';

/** The scene is seen from the front right and a little above, without perspective. */
const view = new Matrix4().lookAt(new Vector3(0.55, 0.42, 1), new Vector3(), new Vector3(0, 1, 0)).transpose();
const towardsLight = new Vector3(-0.35, 0.75, 0.6).normalize();
const filledShare = 0.94;

/** A mesh or point cloud in view coordinates. */
interface Body {
  /** Vertices: x to the right, y up, z towards the viewer. */
  positions: Float32Array;
  /** Vertex colours, with the light applied. */
  colors: Float32Array;
  uvs: BufferAttribute | undefined;
  corners: ArrayLike<number> | undefined;
  parts: { from: number; to: number; material: Material }[];
  isCloud: boolean;
}

function pose(item: Mesh | Points): Body | undefined {
  const { geometry, material } = item as { geometry: BufferGeometry; material: Material | Material[] };
  const vertices = geometry.attributes['position'];
  if (!vertices?.count) return undefined;
  const toView = view.clone().multiply(item.matrixWorld);
  const point = new Vector3();
  const positions = new Float32Array(vertices.count * 3);
  for (let at = 0; at < vertices.count; at++) {
    if (item instanceof Mesh) item.getVertexPosition(at, point);
    else point.fromBufferAttribute(vertices, at);
    point.applyMatrix4(toView).toArray(positions, at * 3);
  }
  const count = geometry.index?.count ?? vertices.count;
  const parts = (geometry.groups.length && Array.isArray(material) ? geometry.groups : [{ start: 0, count }]).map(
    (group: { start: number; count: number; materialIndex?: number }) => ({
      from: group.start,
      to: Math.min(group.start + group.count, count),
      material: [material].flat()[group.materialIndex ?? 0]!,
    }),
  );
  return {
    positions,
    colors: light(positions, geometry, item instanceof Points),
    uvs: geometry.attributes['uv'] as BufferAttribute | undefined,
    corners: geometry.index?.array,
    parts: parts.filter(
      (part) => part.material?.visible && !(part.material.transparent && part.material.opacity < 0.5),
    ),
    isCloud: item instanceof Points,
  };
}

/** A lamp at the upper left and a bright sky. */
function light(positions: Float32Array, geometry: BufferGeometry, isCloud: boolean): Float32Array {
  const colors = new Float32Array(positions.length).fill(1);
  const painted = geometry.attributes['color'];
  if (painted) for (let at = 0; at < colors.length; at++) colors[at] = painted.getComponent(Math.floor(at / 3), at % 3);
  if (isCloud) return colors;
  const seen = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(positions, 3))
    .setIndex(geometry.index);
  seen.computeVertexNormals();
  const normals = seen.attributes['normal']!.array;
  const normal = new Vector3();
  for (let at = 0; at < colors.length; at += 3) {
    normal.fromArray(normals, at);
    if (normal.z < 0) normal.negate(); // whatever side is seen is lit
    const brightness = 0.2 + 0.1 * normal.y + 0.55 * Math.max(0, normal.dot(towardsLight));
    for (let channel = 0; channel < 3; channel++) colors[at + channel]! *= brightness;
  }
  return colors;
}

/** Places the view so that all of the scene fills the picture. */
function fit(bodies: Body[], size: number): void {
  const low = [Infinity, Infinity];
  const high = [-Infinity, -Infinity];
  for (const { positions } of bodies)
    for (let at = 0; at < positions.length; at++) {
      const axis = at % 3;
      if (axis === 2 || !Number.isFinite(positions[at]!)) continue;
      low[axis] = Math.min(low[axis]!, positions[at]!);
      high[axis] = Math.max(high[axis]!, positions[at]!);
    }
  const scale = (size * filledShare) / Math.max(high[0]! - low[0]!, high[1]! - low[1]!, Number.MIN_VALUE);
  for (const { positions } of bodies)
    for (let at = 0; at < positions.length; at += 3) {
      positions[at] = size / 2 + (positions[at]! - (low[0]! + high[0]!) / 2) * scale;
      positions[at + 1] = size / 2 - (positions[at + 1]! - (low[1]! + high[1]!) / 2) * scale;
    }
}

/** Renders a scene into a square with a transparent background. Nothing for an empty scene. */
export function rasterise(scene: Object3D, size: number): Pixels | undefined {
  const bodies: Body[] = [];
  scene.traverseVisible((item) => {
    const body = item instanceof Mesh || item instanceof Points ? pose(item) : undefined;
    if (body) bodies.push(body);
  });
  fit(bodies, size);
  const data = new Uint8ClampedArray(size * size * 4);
  const depths = new Float32Array(size * size).fill(-Infinity);
  const uv = new Vector2();
  let isEmpty = true;

  for (const { positions, colors, uvs, corners, parts, isCloud } of bodies)
    for (const { from, to, material } of parts) {
      const { color, map } = material as Partial<MeshStandardMaterial>;
      const tint = color?.toArray() ?? [1, 1, 1];
      const image = map?.image as (Pixels & { data?: Uint8Array }) | undefined;
      const texture: Texture | undefined = image?.data && uvs ? map! : undefined;
      texture?.updateMatrix();

      /** Draws one pixel by its barycentric coordinates, if it passes the depth test. */
      const put = (pixel: number, depth: number, a: number, b: number, c: number, wa: number, wb: number): void => {
        if (depth <= depths[pixel]!) return;
        const wc = 1 - wa - wb;
        let texel = -1;
        if (texture) {
          uv.set(
            uvs!.getX(a) * wa + uvs!.getX(b) * wb + uvs!.getX(c) * wc,
            uvs!.getY(a) * wa + uvs!.getY(b) * wb + uvs!.getY(c) * wc,
          );
          texture.transformUv(uv);
          const column = Math.min(Math.floor(uv.x * image!.width), image!.width - 1);
          texel = (Math.min(Math.floor(uv.y * image!.height), image!.height - 1) * image!.width + column) * 4;
          if (image!.data[texel + 3]! < 128 && (material.transparent || material.alphaTest)) return;
        }
        depths[pixel] = depth;
        for (let channel = 0; channel < 3; channel++) {
          const lit = colors[a * 3 + channel]! * wa + colors[b * 3 + channel]! * wb + colors[c * 3 + channel]! * wc;
          const own = texel < 0 ? 1 : toLinear[image!.data[texel + channel]!]!;
          data[pixel * 4 + channel] = fromLinear(lit * tint[channel]! * own);
        }
        data[pixel * 4 + 3] = 255;
        isEmpty = false;
      };

      if (isCloud) {
        const radius = Math.max(1, Math.round(size / 400));
        for (let at = from; at < to; at++) {
          const a = corners?.[at] ?? at;
          const [x, y] = [Math.round(positions[a * 3]!), Math.round(positions[a * 3 + 1]!)];
          for (let row = Math.max(0, y - radius); row < Math.min(size, y + radius); row++)
            for (let column = Math.max(0, x - radius); column < Math.min(size, x + radius); column++)
              put(row * size + column, positions[a * 3 + 2]!, a, a, a, 1, 0);
        }
        continue;
      }
      for (let at = from; at + 2 < to; at += 3) {
        const [a, b, c] = corners ? [corners[at]!, corners[at + 1]!, corners[at + 2]!] : [at, at + 1, at + 2];
        const [ax, ay, az] = [positions[a * 3]!, positions[a * 3 + 1]!, positions[a * 3 + 2]!];
        const [bx, by, bz] = [positions[b * 3]!, positions[b * 3 + 1]!, positions[b * 3 + 2]!];
        const [cx, cy, cz] = [positions[c * 3]!, positions[c * 3 + 1]!, positions[c * 3 + 2]!];
        const area = (bx - ax) * (cy - ay) - (cx - ax) * (by - ay);
        if (!area || !Number.isFinite(area)) continue;
        const [left, right] = [Math.max(0, Math.ceil(Math.min(ax, bx, cx))), Math.min(size - 1, Math.max(ax, bx, cx))];
        const [top, bottom] = [Math.max(0, Math.ceil(Math.min(ay, by, cy))), Math.min(size - 1, Math.max(ay, by, cy))];
        for (let y = top; y <= bottom; y++)
          for (let x = left; x <= right; x++) {
            const wa = ((bx - x) * (cy - y) - (cx - x) * (by - y)) / area;
            const wb = ((cx - x) * (ay - y) - (ax - x) * (cy - y)) / area;
            if (wa >= 0 && wb >= 0 && wa + wb <= 1)
              put(y * size + x, az * wa + bz * wb + cz * (1 - wa - wb), a, b, c, wa, wb);
          }
      }
    }
  return isEmpty ? undefined : { data, width: size, height: size };
}
