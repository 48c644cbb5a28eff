// oxlint-disable no-control-regex -- the beginnings of files are full of them
// The loaders of 3D scenes ask the page for image elements. A worker has none, so it brings its own, which also read
// the formats of textures that browsers don't know.
import { type CompressedPixelFormat, CompressedTexture, FloatType, LinearFilter, WebGLRenderer } from 'three';

/** More can't be seen in the viewer. */
const LARGEST_EDGE = 4096;

interface Pixels {
  width: number;
  height: number;
  data: Uint8Array | Uint8ClampedArray | Float32Array;
}
type Drawn = OffscreenCanvas | ImageBitmap;

function fromPixels({ width, height, data }: Pixels): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height);
  const bytes = new Uint8ClampedArray(width * height * 4);
  // Light has no upper end and no curve; the eye has both.
  if (data instanceof Float32Array) for (let at = 0; at < bytes.length; at++) bytes[at] = data[at]! ** (1 / 2.2) * 255;
  else bytes.set(data);
  canvas.getContext('2d')!.putImageData(new ImageData(bytes, width, height), 0, 0);
  return canvas;
}

/** Lets the graphics card unpack what is packed for it. */
async function unpackBlocks(content: ArrayBuffer): Promise<Drawn> {
  const [{ DDSLoader }, { decompress }] = await Promise.all([
    import('three/addons/loaders/DDSLoader.js'),
    import('three/addons/utils/WebGLTextureUtils.js'),
  ]);
  const { mipmaps, width, height, format } = new DDSLoader().parse(content, false);
  const texture = new CompressedTexture(mipmaps.slice(0, 1), width, height, format as CompressedPixelFormat);
  texture.minFilter = LinearFilter;
  texture.flipY = false;
  texture.needsUpdate = true;
  const renderer = new WebGLRenderer({ canvas: newCanvas() });
  try {
    // What is drawn stands on its head, as the card counts lines from below.
    const { image } = decompress(texture, LARGEST_EDGE, renderer);
    return await createImageBitmap(image as OffscreenCanvas, { imageOrientation: 'flipY' });
  } finally {
    renderer.dispose();
    renderer.forceContextLoss();
  }
}

/** How the files begin that only loaders of textures read. */
const decoders: [start: RegExp, decode: (content: ArrayBuffer) => Promise<Drawn>][] = [
  [/^DDS /, unpackBlocks],
  [
    /^v\/1\x01/,
    async (content) => {
      const { EXRLoader } = await import('three/addons/loaders/EXRLoader.js');
      return fromPixels(new EXRLoader().setDataType(FloatType).parse(content) as unknown as Pixels);
    },
  ],
  [
    /^#\?/,
    async (content) => {
      const { HDRLoader } = await import('three/addons/loaders/HDRLoader.js');
      return fromPixels(new HDRLoader().setDataType(FloatType).parse(content) as unknown as Pixels);
    },
  ],
  [
    /^(II\*\0|MM\0\*)/,
    async (content) => {
      const { TIFFLoader } = await import('three/addons/loaders/TIFFLoader.js');
      return fromPixels(new TIFFLoader().parse(content) as unknown as Pixels);
    },
  ],
];

/** The one format without a beginning of its own. */
async function decodeTarga(content: ArrayBuffer): Promise<Drawn> {
  const { TGALoader } = await import('three/addons/loaders/TGALoader.js');
  return fromPixels(new TGALoader().parse(content) as unknown as Pixels);
}

async function decode(content: Blob): Promise<Drawn> {
  const start = new TextDecoder('latin1').decode(await content.slice(0, 16).arrayBuffer());
  const decoder = decoders.find(([pattern]) => pattern.test(start));
  if (decoder) return decoder[1](await content.arrayBuffer());
  return createImageBitmap(content).catch(async () => decodeTarga(await content.arrayBuffer()));
}

/** A canvas can be turned over when it goes to the graphics card; other pictures can't. */
function toCanvas(picture: Drawn): OffscreenCanvas {
  const scale = Math.min(1, LARGEST_EDGE / Math.max(picture.width, picture.height));
  if (picture instanceof OffscreenCanvas && scale === 1) return picture;
  const canvas = new OffscreenCanvas(Math.ceil(picture.width * scale), Math.ceil(picture.height * scale));
  canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height);
  if (picture instanceof ImageBitmap) picture.close();
  return canvas;
}

type Listener = (this: OffscreenCanvas | undefined, event: Event) => void;

/** Stands for an image element: it is given an address, and says when it has loaded. */
class ImageElement {
  private readonly listeners = new Map<string, Listener>();

  addEventListener(type: string, listener: Listener): void {
    this.listeners.set(type, listener);
  }

  removeEventListener(type: string): void {
    this.listeners.delete(type);
  }

  set src(address: string) {
    fetch(address)
      .then((answer) => answer.blob())
      .then(decode)
      .then(
        // Whoever listens takes the picture from `this`.
        (picture) => this.listeners.get('load')?.call(toCanvas(picture), new Event('load')),
        () => this.listeners.get('error')?.call(undefined, new Event('error')),
      );
  }
}

/** The drawing code sets the size of its canvas on the page as well. */
const newCanvas = (): HTMLCanvasElement =>
  Object.assign(new OffscreenCanvas(1, 1), { style: {} }) as unknown as HTMLCanvasElement;

const create = (name: string): unknown => (name === 'img' ? new ImageElement() : newCanvas());
Object.assign(globalThis, {
  document: { createElement: create, createElementNS: (_space: string, name: string) => create(name) },
  // The cameras of a scene take their shape from it.
  window: { innerWidth: 1, innerHeight: 1 },
});
