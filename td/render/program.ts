import { open, type FileHandle } from 'node:fs/promises';
import { drawIcon } from './icon.ts';
import type { Picture } from './picture.ts';

const iconType = 3;
const iconGroupType = 14;
const largestResources = 64 * 1024 * 1024;

async function read(file: FileHandle, from: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, from);
  return buffer.subarray(0, bytesRead);
}

/** The resource section of a Windows program (PE), and its virtual address. */
async function readResources(file: FileHandle): Promise<{ bytes: Buffer; address: number }> {
  const start = await read(file, 0, 4096);
  const head = start.readUInt32LE(0x3c);
  if (start.toString('latin1', head, head + 4) !== 'PE\0\0') throw new Error("This isn't a Windows program.");
  const optional = head + 24;
  const directories = optional + (start.readUInt16LE(optional) === 0x20b ? 112 : 96);
  const wanted = start.readUInt32LE(directories + 2 * 8);
  const sections = optional + start.readUInt16LE(head + 20);
  for (let at = sections, left = start.readUInt16LE(head + 6); left > 0; left--, at += 40) {
    const [address, length, from] = [12, 16, 20].map((offset) => start.readUInt32LE(at + offset)) as [
      number,
      number,
      number,
    ];
    if (!wanted || wanted < address || wanted >= address + length) continue;
    const before = wanted - address;
    return { bytes: await read(file, from + before, Math.min(length - before, largestResources)), address: wanted };
  }
  throw new Error('The program has no icon.');
}

/** The resources of one type by id. The section is a tree of types, ids and languages. */
function resourcesOf({ bytes, address }: { bytes: Buffer; address: number }, type: number): Map<number, Buffer> {
  const entries = (at: number): [id: number, to: number][] =>
    Array.from({ length: bytes.readUInt16LE(at + 12) + bytes.readUInt16LE(at + 14) }, (_, entry) => [
      bytes.readUInt32LE(at + 16 + entry * 8),
      bytes.readUInt32LE(at + 20 + entry * 8) & 0x7fff_ffff,
    ]);
  const ofType = entries(0).find(([id]) => id === type);
  return new Map(
    (ofType ? entries(ofType[1]) : []).map(([id, languages]) => {
      const data = entries(languages)[0]![1];
      const from = bytes.readUInt32LE(data) - address;
      return [id, bytes.subarray(from, from + bytes.readUInt32LE(data + 4))];
    }),
  );
}

/** Rebuilds an .ico file from the first icon of a program. */
export async function programIcon(path: string): Promise<Buffer> {
  const file = await open(path);
  try {
    const resources = await readResources(file);
    const [group] = resourcesOf(resources, iconGroupType).values();
    if (!group) throw new Error('The program has no icon.');
    const pictures = resourcesOf(resources, iconType);
    const count = group.readUInt16LE(4);
    const heads = Buffer.alloc(count * 16);
    const parts = [group.subarray(0, 6), heads];
    for (let entry = 0, to = 6 + heads.length; entry < count; entry++) {
      const head = group.subarray(6 + entry * 14, 20 + entry * 14);
      const picture = pictures.get(head.readUInt16LE(12)) ?? Buffer.alloc(0);
      head.copy(heads, entry * 16, 0, 12);
      heads.writeUInt32LE(to, entry * 16 + 12);
      to += picture.length;
      parts.push(picture);
    }
    return Buffer.concat(parts);
  } finally {
    await file.close();
  }
}

export const draw = async (path: string, edge: number): Promise<Picture> => drawIcon(await programIcon(path), edge);
