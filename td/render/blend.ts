import { open as openFile } from 'node:fs/promises';
import { constants, gunzipSync, zstdDecompressSync } from 'node:zlib';
import { fromPixels, shrink, type Picture } from './picture.ts';

/** The thumbnail is at the beginning of the file. */
const enough = 1024 * 1024;

/** Decompresses the beginning of a scene: gzip, zstd or neither. */
function unpack(start: Buffer): Buffer {
  const unfinished = { maxOutputLength: 64 * enough };
  if (start[0] === 0x1f) return gunzipSync(start, { ...unfinished, finishFlush: constants.Z_SYNC_FLUSH });
  if (start[0] === 0x28) return zstdDecompressSync(start, { ...unfinished, finishFlush: constants.ZSTD_e_flush });
  return start;
}

/** Finds the thumbnail that Blender has saved in the file. */
export function savedPicture(scene: Buffer): { width: number; height: number; data: Buffer } | undefined {
  const head = /^BLENDER(?:([_-])([vV])|(\d\d)-\d\d([vV]))/.exec(scene.toString('latin1', 0, 17));
  if (!head) return undefined;
  const [, pointer, order, headLength, newOrder] = head;
  const isLittle = (order ?? newOrder) === 'v';
  const number = (at: number): number => (isLittle ? scene.readUInt32LE(at) : scene.readUInt32BE(at));
  // The size of a block's header, and where its length is, depend on the version and on the pointer size.
  const [blockHead, lengthAt] = headLength ? [32, 16] : [pointer === '_' ? 20 : 24, 4];
  for (let at = Number(headLength ?? 12); at + blockHead + 8 <= scene.length; at += blockHead + number(at + lengthAt)) {
    if (scene.toString('latin1', at, at + 4) !== 'TEST') continue;
    const from = at + blockHead;
    const [width, height] = [number(from), number(from + 4)];
    const data = scene.subarray(from + 8, from + 8 + width * height * 4);
    return data.length && data.length === width * height * 4 ? { width, height, data } : undefined;
  }
  return undefined;
}

export async function draw(path: string, edge: number): Promise<Picture> {
  const file = await openFile(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(enough), 0, enough, 0);
    const picture = savedPicture(unpack(buffer.subarray(0, bytesRead)));
    if (!picture) throw new Error('The scene was saved without a picture.');
    return await shrink(fromPixels(picture).flip(), edge);
  } finally {
    await file.close();
  }
}
