import './texture-images.ts';
import {
  type BufferGeometry,
  LoadingManager,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  Points,
  PointsMaterial,
  type WebGLRenderer,
} from 'three';
import { readWhole } from '../../read-whole.ts';
import { forgetLostTextures, moderniseMaterials } from './display-materials.ts';
import { SceneFiles } from './scene-files.ts';
import type { ExternalAsset, SceneSource } from './viewer-messages.ts';

interface SceneFile {
  content: ArrayBuffer;
  files: SceneFiles;
  manager: LoadingManager;
  renderer: WebGLRenderer;
  resources: string;
}
type Reader = (file: SceneFile) => Promise<Object3D>;

const textOf = (content: ArrayBuffer): string => new TextDecoder().decode(content);

/** For what has no colour of its own. */
const CLAY = 0xa9adb3;

/** A surface, or a cloud where nothing joins the points. */
function modelOf(geometry: BufferGeometry, isCloud: boolean): Object3D {
  const vertexColors = geometry.hasAttribute('color');
  if (isCloud) return new Points(geometry, new PointsMaterial({ vertexColors }));
  if (!geometry.hasAttribute('normal')) geometry.computeVertexNormals();
  const color = vertexColors ? 0xffffff : CLAY;
  return new Mesh(geometry, new MeshStandardMaterial({ vertexColors, color, roughness: 0.6 }));
}

/** Printers, scanners and the programs for them count heights along the third axis. */
function upright(scene: Object3D): Object3D {
  scene.rotateX(-Math.PI / 2);
  return scene;
}

const readers: Record<string, Reader> = {
  async gltf({ content, manager, renderer, resources }) {
    const [{ GLTFLoader }, { DRACOLoader }, { KTX2Loader }, { MeshoptDecoder }] = await Promise.all([
      import('three/addons/loaders/GLTFLoader.js'),
      import('three/addons/loaders/DRACOLoader.js'),
      import('three/addons/loaders/KTX2Loader.js'),
      import('three/addons/libs/meshopt_decoder.module.js'),
    ]);
    const loader = new GLTFLoader(manager)
      .setMeshoptDecoder(MeshoptDecoder)
      .setDRACOLoader(new DRACOLoader(manager).setDecoderPath(`${resources}draco/`))
      .setKTX2Loader(new KTX2Loader(manager).setTranscoderPath(`${resources}basis/`).detectSupport(renderer));
    return (await loader.parseAsync(content, '')).scene;
  },
  async fbx({ content, manager }) {
    const { FBXLoader } = await import('three/addons/loaders/FBXLoader.js');
    return new FBXLoader(manager).parse(content, '');
  },
  async obj({ content, files, manager }) {
    const [{ OBJLoader }, { MTLLoader }] = await Promise.all([
      import('three/addons/loaders/OBJLoader.js'),
      import('three/addons/loaders/MTLLoader.js'),
    ]);
    const loader = new OBJLoader(manager);
    const text = textOf(content);
    const library = /^mtllib\s+(.+?)\s*$/m.exec(text)?.[1];
    const materials = library && files.read(library);
    if (materials) loader.setMaterials(new MTLLoader(manager).parse(textOf(materials), ''));
    return loader.parse(text);
  },
  async stl({ content }) {
    const { STLLoader } = await import('three/addons/loaders/STLLoader.js');
    return upright(modelOf(new STLLoader().parse(content), false));
  },
  async ply({ content }) {
    const { PLYLoader } = await import('three/addons/loaders/PLYLoader.js');
    const geometry = new PLYLoader().parse(content);
    return upright(modelOf(geometry, !geometry.index));
  },
  async pcd({ content }) {
    const { PCDLoader } = await import('three/addons/loaders/PCDLoader.js');
    return upright(new PCDLoader().parse(content));
  },
  async usd({ content, manager }) {
    const { USDLoader } = await import('three/addons/loaders/USDLoader.js');
    return new USDLoader(manager).parse(content, '');
  },
};

const readerNames: Readonly<Record<string, string>> = {
  glb: 'gltf',
  blend: 'gltf',
  usda: 'usd',
  usdc: 'usd',
  usdz: 'usd',
};

export interface ReadScene {
  scene: Object3D;
  externalAssets: ExternalAsset[];
}

/** For this long a scene waits for its textures: without them it would show black surfaces for a moment. */
const PATIENCE_MS = 2000;

/** Reads a scene with all that it refers to. `onPicture` hears of each texture that arrives later. */
export async function readScene(
  source: SceneSource,
  renderer: WebGLRenderer,
  onPicture: () => void,
): Promise<ReadScene> {
  const content = readWhole(source.content);
  if (!content?.byteLength) throw new Error('The file is empty or can’t be read.');
  const files = new SceneFiles(source);
  const manager = new LoadingManager(undefined, onPicture).setURLModifier((address) => files.addressOf(address));
  let pictures = Promise.resolve();
  manager.onStart = () => (pictures = new Promise((resolve) => (manager.onLoad = resolve)));
  const format = readerNames[source.extension] ?? source.extension;
  const scene = await readers[format]!({ content, files, manager, renderer, resources: source.resources });
  if (format !== 'gltf') moderniseMaterials(scene);
  const complete = pictures.then(() => {
    forgetLostTextures(scene);
    onPicture();
  });
  await Promise.race([complete, new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))]);
  return { scene, externalAssets: files.externalAssets };
}
