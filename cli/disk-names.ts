import { isUtf8 } from 'node:buffer';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';

// Names on Linux can be invalid UTF-8, for example from old archives. Each undecodable byte is mapped to a character of
// the private use area, U+F780 to U+F7FF. Names that really use that range are encoded byte by byte too, so that the
// mapping stays reversible.
const firstSign = 0xf700;
const signs = /[\uf780-\uf7ff]/;
const unusual = /[\ufffd\uf780-\uf7ff]/;
/** Signs, and halves of surrogate pairs that stand alone. */
const ambiguous = /[\uf780-\uf7ff\p{Surrogate}]/u;
const isBytes = process.platform !== 'win32';

/** A path for calls of `node:fs`: bytes when it isn't valid UTF-8. */
export type DiskPath = string | Buffer;

/** `readdir` with undecodable names mapped as above. */
export function namesIn(folder: DiskPath): string[] {
  const names = readdirSync(folder);
  if (!isBytes || !names.some((name) => unusual.test(name))) return names;
  return readdirSync(folder, { encoding: 'buffer' }).map(nameOf);
}

/** Whether a path is valid UTF-8 on disk. */
export const isText = (path: string): boolean => !isBytes || !signs.test(path);

/** The path on disk of something in a workspace. */
export function diskPath(root: string, path: string): DiskPath {
  const full = join(root, path);
  return isText(full) ? full : diskBytes(full);
}

/**
 * The one spelling that `namesIn` gives of a path. A text from elsewhere can spell a name in several ways: "é" as itself or
 * as the signs of its two bytes, and every lone surrogate ends up as the same character.
 */
export const asOnDisk = (path: string): string => (isBytes && ambiguous.test(path) ? nameOf(diskBytes(path)) : path);

/** Maps characters back to the bytes that they stand for. */
export function diskBytes(text: string): Buffer {
  if (isText(text)) return Buffer.from(text);
  return Buffer.concat(
    text.split(/([\uf780-\uf7ff])/).map((part) => (signs.test(part) ? byteOf(part) : Buffer.from(part))),
  );
}

const byteOf = (sign: string): Buffer => Buffer.of(sign.charCodeAt(0) - firstSign);

function nameOf(bytes: Buffer): string {
  let name = '';
  for (let at = 0; at < bytes.length;) {
    const length = [1, 2, 3, 4].find((each) => isUtf8(bytes.subarray(at, at + each))) ?? 0;
    const letter = bytes.toString('utf8', at, at + length);
    const isText = length > 0 && !signs.test(letter);
    name += isText ? letter : String.fromCharCode(firstSign + bytes[at]!);
    at += isText ? length : 1;
  }
  return name;
}
