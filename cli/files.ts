import {
  accessSync,
  chmodSync,
  closeSync,
  constants,
  existsSync,
  fstatSync,
  lstatSync,
  openSync,
  readFileSync,
  readSync,
  statSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { Failure } from './failure.ts';
import { isWithin } from './paths.ts';

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    return false; // not there, or in a folder that is closed to us
  }
}

/**
 * The nearest file of this name, in the folder or above it. The folder itself need not exist. One above counts only if it
 * has the folder's owner, or is the system's.
 */
export function findUpwards(folder: string, name: string): string | undefined {
  for (let at = folder; ; at = dirname(at)) {
    const path = join(at, name);
    if (isFile(path) && (at === folder || lstatSync(path).uid === 0 || hasOneOwner(folder, path))) return path;
    if (at === dirname(at)) return undefined;
  }
}

/**
 * Whether a folder and something above it have one owner. In a shared folder such as /tmp, another user could put
 * something that would apply to all folders below.
 */
function hasOneOwner(folder: string, above: string): boolean {
  const stats = lstatSync(folder, { throwIfNoEntry: false });
  // For a folder that doesn't exist yet, its parent counts.
  return stats ? stats.uid === lstatSync(above, { throwIfNoEntry: false })?.uid : hasOneOwner(dirname(folder), above);
}

/** Whether root works in a folder of its own. In any other, it has become the owner: see owner.ts. */
export const rootsWork = { isOwn: false };

/**
 * The path of a file of ours in a folder that may come from elsewhere. Fails for a link that leads out of it, also where
 * nothing is yet: whoever writes there would change a file of others.
 */
export function ownFile(folder: string, name: string): string {
  const path = join(folder, name);
  const isLink = lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink();
  if (isLink && !(existsSync(path) && isWithin(folder, path)))
    throw new Failure('refused', `${path} is a link to somewhere outside the folder.`);
  return path;
}

export function readIfThere(path: string): string {
  try {
    // Asked for text, Node would read a file of any size before it refuses.
    return readFileSync(path).toString();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return '';
    throw error;
  }
}

/** Far more than anybody writes by hand. */
const mostBytesOfText = 1024 * 1024;

/**
 * A text that people write by hand, such as settings; empty where there is no file. In a folder from elsewhere it may be of
 * any size, or lead to something without an end.
 */
export function readShortText(path: string): string {
  if (!statSync(path, { throwIfNoEntry: false })?.isFile()) return '';
  const file = openSync(path, 'r');
  try {
    const text = Buffer.allocUnsafe(mostBytesOfText + 1);
    let length = 0;
    for (let read = -1; read && length < text.length; length += read)
      read = readSync(file, text, length, text.length - length, null);
    if (length === text.length)
      throw new Failure('refused', `${path} is longer than 1 MB, so it isn't read. Shorten or remove it.`);
    return text.toString('utf8', 0, length);
  } finally {
    closeSync(file);
  }
}

/** Makes a folder private, since it has copies of private files. One that isn't there needs nothing. */
export function closeToOthers(folder: string): void {
  const stats = statSync(folder, { throwIfNoEntry: false });
  if (!stats || !(stats.mode & 0o077) || stats.uid !== process.getuid?.()) return;
  try {
    chmodSync(folder, 0o700);
  } catch {
    // The disk is read-only, or has no such rights: what is there can be read all the same.
  }
}

/** Whether a person reads the output at a terminal. `node:tty` would tell too, but loads sockets and streams first. */
export const isAtTerminal = (): boolean => fstatSync(1).isCharacterDevice();

/**
 * SQLite says neither which file it can't open or change nor why. Where the system keeps it from us, this fails in the
 * system's words, with the path.
 */
export function nameRefused(path: string, error: unknown): void {
  const { errcode = 0 } = error as { errcode?: number };
  if ([8, 14].includes(errcode & 0xff) && existsSync(path)) accessSync(path, constants.R_OK | constants.W_OK);
}
