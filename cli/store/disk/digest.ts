import {
  closeSync,
  constants,
  fstatSync,
  ftruncateSync,
  openSync,
  readFileSync,
  readSync,
  writeSync,
  type PathLike,
} from 'node:fs';

/** Larger files are read in pieces of this size, smaller ones at once. */
export const pieceSize = 4 * 1024 * 1024;
const zeros = Buffer.alloc(pieceSize);

let crypto: typeof import('node:crypto') | undefined;

/** Loaded on first use: it loads slowly, and most runs hash nothing. */
const cryptography = (): typeof import('node:crypto') => (crypto ??= process.getBuiltinModule('node:crypto'));

/** The SHA-256 of a content, which is also its name in the store. */
export const digestOf = (content: string | Uint8Array): string => cryptography().hash('sha256', content);

export const randomName = (bytes: number): string => cryptography().randomBytes(bytes).toString('hex');

/** Hears how long each piece of a large file was that this thread has worked through. */
let onPiece: ((length: number) => void) | undefined;

/** Runs work that lets somebody see how far it is within large files. */
export function withPieces<T>(hear: typeof onPiece, work: () => T): T {
  onPiece = hear;
  try {
    return work();
  } finally {
    onPiece = undefined;
  }
}

export function eachPiece(file: number, use: (piece: Buffer, start: number) => void): number {
  const piece = Buffer.allocUnsafe(pieceSize);
  let start = 0;
  for (let length = 0; (length = readSync(file, piece, 0, pieceSize, start)); start += length) {
    use(piece.subarray(0, length), start);
    onPiece?.(length);
  }
  return start;
}

/** Don't follow symlinks nor block on pipes, which a downloaded store may contain. Windows lacks these flags. */
export const readFlags = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

/** The content of a file in a store. */
export const readStored = (path: string): Buffer => withFile(openSync(path, readFlags), (file) => readFileSync(file));

export function hashFile(path: PathLike): string {
  return withFile(openSync(path, readFlags), (file) => {
    if (fstatSync(file).size <= pieceSize) return digestOf(readFileSync(file));
    const sum = cryptography().createHash('sha256');
    eachPiece(file, (piece) => sum.update(piece));
    return sum.digest('hex');
  });
}

export function withFile<T>(file: number, work: (file: number) => T): T {
  try {
    return work(file);
  } finally {
    closeSync(file);
  }
}

/** Copies an open file to a new one, and keeps it sparse: pieces of zeros become holes. */
export function copyAndHash(source: number, target: number): string {
  const sum = cryptography().createHash('sha256');
  const size = eachPiece(source, (piece, start) => {
    sum.update(piece);
    if (piece.equals(zeros.subarray(0, piece.length))) return;
    for (let done = 0; done < piece.length;) done += writeSync(target, piece, done, piece.length - done, start + done);
  });
  ftruncateSync(target, size);
  return sum.digest('hex');
}
