import { readFileSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { LoadingManager, Mesh, MeshStandardMaterial, Points, type BufferGeometry, type Object3D } from 'three';
import { extensionOf } from '../content-kind.ts';
import { allPicturesLoaded, withWindow } from './browser-parts.ts';

interface SceneFile {
  bytes: ArrayBuffer;
  folder: string;
  manager: LoadingManager;
}
type Reader = (file: SceneFile) => Promise<Object3D>;

const text = ({ bytes }: SceneFile): string => new TextDecoder().decode(bytes);

/** Turns a scene whose z axis points up, as in formats of printers and scanners. */
function upright(scene: Object3D): Object3D {
  scene.rotateX(-Math.PI / 2);
  return scene;
}

/** A cloud of points, or a surface when its points are joined. */
const model = (geometry: BufferGeometry): Object3D =>
  geometry.index || !geometry.hasAttribute('color')
    ? new Mesh(geometry, new MeshStandardMaterial({ vertexColors: geometry.hasAttribute('color') }))
    : new Points(geometry);

const readers: Record<string, Reader> = {
  async gltf({ bytes, manager }) {
    const [{ GLTFLoader }, { MeshoptDecoder }] = await Promise.all([
      import('three/addons/loaders/GLTFLoader.js'),
      import('three/addons/libs/meshopt_decoder.module.js'),
    ]);
    return (await new GLTFLoader(manager).setMeshoptDecoder(MeshoptDecoder).parseAsync(bytes, '')).scene;
  },
  async fbx({ bytes, manager }) {
    const { FBXLoader } = await import('three/addons/loaders/FBXLoader.js');
    return withWindow(() => new FBXLoader(manager).parse(bytes, ''));
  },
  async obj(file) {
    const [{ OBJLoader }, { MTLLoader }] = await Promise.all([
      import('three/addons/loaders/OBJLoader.js'),
      import('three/addons/loaders/MTLLoader.js'),
    ]);
    const [loader, content] = [new OBJLoader(file.manager), text(file)];
    const library = /^mtllib\s+(.+?)\s*$/m.exec(content)?.[1];
    const materials = library && findBeside(file.folder, library);
    if (materials) loader.setMaterials(new MTLLoader(file.manager).parse(readFileSync(materials, 'utf8'), ''));
    return loader.parse(content);
  },
  async stl({ bytes }) {
    const { STLLoader } = await import('three/addons/loaders/STLLoader.js');
    return upright(model(new STLLoader().parse(bytes)));
  },
  async ply({ bytes }) {
    const { PLYLoader } = await import('three/addons/loaders/PLYLoader.js');
    return upright(model(new PLYLoader().parse(bytes)));
  },
  async pcd({ bytes }) {
    const { PCDLoader } = await import('three/addons/loaders/PCDLoader.js');
    return upright(new PCDLoader().parse(bytes));
  },
  async usd({ bytes, manager }) {
    const { USDLoader } = await import('three/addons/loaders/USDLoader.js');
    return new USDLoader(manager).parse(bytes);
  },
};

/** Chooses a loader by the file's first bytes, then by its extension. */
function readerOf(start: string, extension: string): Reader | undefined {
  if (start.startsWith('glTF')) return readers['gltf'];
  if (start.startsWith('Kaydara')) return readers['fbx'];
  if (/^ply\s/.test(start)) return readers['ply'];
  if (start.startsWith('# .PCD')) return readers['pcd'];
  if (/^(PXR-USDC|#usda)/.test(start) || extension.startsWith('usd')) return readers['usd'];
  return Object.hasOwn(readers, extension) ? readers[extension] : undefined;
}

/** Finds a file that a scene refers to, also by name alone: the path may be one of the machine where it was made. */
function findBeside(folder: string, name: string): string | undefined {
  const [path, file] = [name.replaceAll('\\', '/'), basename(name.replaceAll('\\', '/'))];
  const places = [join(folder, path), join(folder, file), join(folder, 'textures', file)];
  return places.find((place) => statSync(place, { throwIfNoEntry: false })?.isFile());
}

/** Some formats refer to files by addresses, others by paths. */
function decodeReference(reference: string): string {
  try {
    return decodeURIComponent(reference);
  } catch {
    return reference;
  }
}

/** Lets a scene load files beside it, but nothing from the network. */
function managerFor(folder: string): LoadingManager {
  const manager = new LoadingManager();
  manager.setURLModifier((address) => {
    if (/^(data|blob):/.test(address)) return address;
    const file = findBeside(folder, decodeReference(address));
    return file ? URL.createObjectURL(new Blob([readFileSync(file)])) : 'data:,';
  });
  return manager;
}

export async function readScene(path: string, ownPath: string): Promise<Object3D> {
  const { buffer, byteOffset, length } = await readFile(path);
  const bytes = buffer.slice(byteOffset, byteOffset + length) as ArrayBuffer;
  const start = Buffer.from(bytes, 0, Math.min(length, 32)).toString('latin1');
  const read = readerOf(start, extensionOf(ownPath));
  if (!read) throw new Error("This kind of scene can't be read.");
  const folder = dirname(ownPath);
  const scene = await read({ bytes, folder, manager: managerFor(folder) });
  await allPicturesLoaded();
  scene.updateMatrixWorld(true);
  return scene;
}
