// The same small flag in every kind of file: red and green above, blue and white below.
import { copyFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { initializeCanvas, writePsdBuffer } from 'ag-psd';
import sharp from 'sharp';
import { DataTexture, FloatType, HalfFloatType, RGBAFormat } from 'three';
import { EXRExporter } from 'three/addons/exporters/EXRExporter.js';

const [width, height] = [128, 64];
const quarters = ['#f00" d="M0 0', '#0f0" d="M64 0', '#00f" d="M0 32', '#fff" d="M64 32'];
const paths = quarters.map((quarter) => `<path fill="${quarter}h64v32h-64z"/>`).join('');
const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${paths}</svg>`;

/** Ten times as large and in millimetres, as programs for plans and for printing write it. */
const sheet = drawing
  .replace(/width.*?>/, `width="${(width * 254) / 96}mm" height="${(height * 254) / 96}mm"><g transform="scale(10)">`)
  .replace('</svg>', '</g></svg>');

const number = (bytes: number, value: number): Buffer => {
  const buffer = Buffer.alloc(bytes);
  buffer.writeUIntLE(value, 0, bytes);
  return buffer;
};

/** One PNG picture in an icon file. */
const icon = (png: Buffer): Buffer =>
  Buffer.concat([
    number(4, 0x10000),
    number(2, 1),
    Buffer.from([width, height, 0, 0]),
    number(4, 0x200001),
    number(4, png.length),
    number(4, 22),
    png,
  ]);

const macIcon = (png: Buffer): Buffer => {
  const [whole, part] = [Buffer.from('icns....'), Buffer.from('ic07....')];
  part.writeUInt32BE(png.length + 8, 4);
  whole.writeUInt32BE(png.length + 16, 4);
  return Buffer.concat([whole, part, png]);
};

/** The least that makes a Windows program with an icon: its heads, and one section with the resources. */
function program(png: Buffer): Buffer {
  const [address, from] = [0x1000, 0x200];
  const heads = Buffer.alloc(from);
  heads.write('MZ');
  heads.writeUInt32LE(0x40, 0x3c);
  heads.write('PE', 0x40);
  heads.writeUInt16LE(1, 0x46); // sections
  heads.writeUInt16LE(128, 0x54); // length of the optional head
  heads.writeUInt16LE(0x20b, 0x58);
  heads.writeUInt32LE(address, 0x58 + 112 + 16);
  const section = 0x58 + 128;
  for (const [at, value] of [
    [12, address],
    [16, 4096 + png.length],
    [20, from],
  ] as const)
    heads.writeUInt32LE(value, section + at);
  // Two types, each with one resource in one language.
  const tree = Buffer.alloc(512);
  const branch = (at: number, entries: [id: number, to: number][]): void => {
    tree.writeUInt16LE(entries.length, at + 14);
    for (const [entry, [id, to]] of entries.entries()) {
      tree.writeUInt32LE(id, at + 16 + entry * 8);
      tree.writeUInt32LE(to, at + 20 + entry * 8);
    }
  };
  const inner = 0x8000_0000;
  const group = Buffer.concat([icon(png).subarray(0, 18), number(2, 7)]);
  branch(0, [
    [3, inner + 32],
    [14, inner + 56],
  ]);
  for (const [at, id, length, place] of [
    [32, 7, png.length, 512 + group.length],
    [56, 1, group.length, 512],
  ] as const) {
    branch(at, [[id, inner + at + 48]]);
    branch(at + 48, [[1033, at + 128]]);
    tree.writeUInt32LE(address + place, at + 128);
    tree.writeUInt32LE(length, at + 132);
  }
  return Buffer.concat([heads, tree, group, png]);
}

export const page = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 128 64]/Contents 4 0 R>>endobj
4 0 obj<</Length 92>>stream
1 0 0 rg 0 32 64 32 re f 0 1 0 rg 64 32 64 32 re f 0 0 1 rg 0 0 64 32 re f                  
endstream endobj
trailer<</Root 1 0 R>>`;

/** The lower left corners of the quarters. */
const places = [
  [-1, 0],
  [0, 0],
  [-1, -1],
  [0, -1],
] as const;

/** A model of two large triangles for each quarter, seen from the side that the view shows. */
function model(): { obj: string; mtl: string } {
  const colors = ['1 0 0', '0 1 0', '0 0 1', '1 1 1'];
  const quarter = (x: number, y: number): string =>
    `v ${x} ${y} 0\nv ${x + 1} ${y} 0\nv ${x + 1} ${y + 1} 0\nv ${x} ${y + 1} 0\n`;
  return {
    mtl: colors.map((color, at) => `newmtl m${at}\nKd ${color}\n`).join(''),
    obj: `mtllib flag.mtl\n${places.map(([x, y], at) => `${quarter(x, y)}usemtl m${at}\nf -4 -3 -2 -1\n`).join('')}`,
  };
}

/** The same model as a scanner writes it: the colours are those of its corners, and heights come last. */
function scan(): string {
  const colors = ['255 0 0', '0 255 0', '0 0 255', '255 255 255'];
  const corners = places.flatMap(([x, y], at) =>
    [`${x} 0 ${y}`, `${x + 1} 0 ${y}`, `${x + 1} 0 ${y + 1}`, `${x} 0 ${y + 1}`].map((c) => `${c} ${colors[at]}`),
  );
  const numbers = ['x', 'y', 'z'].map((name) => `property float ${name}`);
  const tints = ['red', 'green', 'blue'].map((name) => `property uchar ${name}`);
  return [
    'ply\nformat ascii 1.0\nelement vertex 16',
    ...numbers,
    ...tints,
    'element face 4\nproperty list uchar int vertex_indices\nend_header',
    ...corners,
    ...places.map((_, at) => `4 ${[0, 1, 2, 3].map((corner) => at * 4 + corner).join(' ')}`),
    '',
  ].join('\n');
}

/** The pixels in the order that both formats want: blue before red, and the lowest row first. */
function fromBelow(upsideDown: Buffer, bytes: 3 | 4): Buffer {
  const pixels = Buffer.alloc((upsideDown.length / 4) * bytes);
  for (let from = 0, to = 0; from < upsideDown.length; from += 4, to += bytes)
    for (let channel = 0; channel < bytes; channel++)
      pixels[to + channel] = upsideDown[from + (channel < 3 ? 2 - channel : 3)]!;
  return pixels;
}

const targa = (upsideDown: Buffer): Buffer =>
  Buffer.concat([
    Buffer.from([0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0]),
    number(2, width),
    number(2, height),
    Buffer.from([32, 8]),
    fromBelow(upsideDown, 4),
  ]);

/** A texture in blocks of 4 × 4 pixels, each of one colour. */
function blocks(pixels: Buffer): Buffer {
  const head = Buffer.alloc(128);
  head.write('DDS ');
  for (const [at, value] of [
    [4, 124],
    [12, height],
    [16, width],
    [76, 32],
  ] as const)
    head.writeUInt32LE(value, at);
  head.write('DXT1', 84);
  const colors: Buffer[] = [];
  for (let y = 0; y < height; y += 4)
    for (let x = 0; x < width; x += 4) {
      const [red, green, blue] = pixels.subarray((y * width + x) * 4);
      colors.push(number(2, ((red! >> 3) << 11) | ((green! >> 2) << 5) | (blue! >> 3)), Buffer.alloc(6));
    }
  return Buffer.concat([head, ...colors]);
}

const bitmap = (upsideDown: Buffer): Buffer =>
  Buffer.concat([
    Buffer.from('BM'),
    number(4, 54 + width * height * 3),
    number(4, 0),
    ...[54, 40, width, height, 0x18_0001, 0, 0, 0, 0, 0, 0].map((value) => number(4, value)),
    fromBelow(upsideDown, 3),
  ]);

/** A scene with a picture of itself, as 3D programs save it. */
function scene(pixels: Buffer): Buffer {
  const block = (name: string, content: Buffer): Buffer =>
    Buffer.concat([Buffer.from(name), number(4, content.length), Buffer.alloc(16), content]);
  const saved = Buffer.concat([number(4, width), number(4, height), pixels]);
  return Buffer.concat([Buffer.from('BLENDER-v300'), block('REND', Buffer.alloc(72)), block('TEST', saved)]);
}

/** Writes all flags into a folder and gives their names. */
export async function writeFlags(folder: string): Promise<string[]> {
  const flag = sharp(Buffer.from(drawing)).ensureAlpha();
  const pixels = await flag.clone().raw().toBuffer();
  const upsideDown = await flag.clone().flip().raw().toBuffer();
  const png = await flag.clone().png().toBuffer();
  const light = Float32Array.from(upsideDown, (value) => (value > 127 ? 1 : 0));
  const texture = new DataTexture(light, width, height, RGBAFormat, FloatType);
  initializeCanvas(() => {
    throw new Error('There is no canvas.');
  });
  const { obj, mtl } = model();
  const files: Record<string, Buffer | Uint8Array | string> = {
    'flag.png': png,
    'stored-without-extension': png,
    'flag.jpg': await flag.clone().flatten().jpeg({ quality: 95 }).toBuffer(),
    'flag.webp': await flag.clone().webp().toBuffer(),
    'flag.gif': await flag.clone().gif().toBuffer(),
    'flag.tif': await flag.clone().tiff({ compression: 'lzw' }).toBuffer(),
    'flag.avif': await flag.clone().avif().toBuffer(),
    'flag.svg': drawing,
    'sheet.svg': sheet,
    'flag.ico': icon(png),
    'flag.icns': macIcon(png),
    'flag.exe': program(png),
    'flag.tga': targa(upsideDown),
    'flag.dds': blocks(pixels),
    'flag.bmp': bitmap(upsideDown),
    'flag.psd': writePsdBuffer({
      width,
      height,
      imageData: { width, height, data: new Uint8ClampedArray(pixels) } as ImageData,
    }),
    'flag.exr': await new EXRExporter().parse(texture, { type: HalfFloatType }),
    'flag.hdr': Buffer.concat([
      Buffer.from(`#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y ${height} +X ${width}\n`),
      Buffer.from(pixels.map((value, at) => (at % 4 === 3 ? 129 : value / 2))),
    ]),
    'flag.pdf': page,
    'flag.blend': scene(upsideDown),
    'flag.obj': obj,
    'flag.ply': scan(),
  };
  for (const [name, content] of Object.entries(files)) await writeFile(join(folder, name), content);
  await writeFile(join(folder, 'flag.mtl'), mtl);
  const others = { 'flag.heic': 'flag.heic', 'flag.mp4': 'media/h264.mp4' };
  for (const [name, file] of Object.entries(others))
    await copyFile(join(import.meta.dirname, file), join(folder, name));
  return [...Object.keys(files), ...Object.keys(others)];
}
