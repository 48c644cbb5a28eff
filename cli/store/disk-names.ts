import { isUtf8 } from 'node:buffer';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';

// Old archives hold names that are no UTF-8. Each byte of them that can't be read as text has a sign of its own here,
// from a range that nobody writes with; a name that does use it is treated in the same way, so that each has one form.
const firstSign = 0xf700;
const signs = /[\uf780-\uf7ff]/;
const unusual = /[\ufffd\uf780-\uf7ff]/;
const isBytes = process.platform !== 'win32';

/** A path as the system takes it. */
export type DiskPath = string | Buffer;

/** The names in a folder, each in the form in which it is stored. */
export function namesIn(folder: DiskPath): string[] {
  const names = readdirSync(folder);
  if (!isBytes || !names.some((name) => unusual.test(name))) return names;
  return readdirSync(folder, { encoding: 'buffer' }).map(nameOf);
}

/** Whether a path is text for the system, too. */
export const isText = (path: string): boolean => !isBytes || !signs.test(path);

/** Where something lies in a workspace. */
export function diskPath(root: string, path: string): DiskPath {
  const full = join(root, path);
  return isText(full) ? full : diskBytes(full);
}

/** Text with names, as the bytes that the disk has for them. */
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
