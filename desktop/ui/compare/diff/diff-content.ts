import { errorToMessage } from '../../backend/index.ts';
import { loadFile, readFileHead, readLink, statPath } from '../../core/index.ts';
import {
  decodeText,
  imageMimeType,
  isBinary,
  MAX_IMAGE_PREVIEW_BYTES,
  MAX_TEXT_DIFF_BYTES,
  SCANNED_BYTES,
  toLfLineEndings,
} from './content-tests.ts';
import type { DiffModalFile } from './diff-sources.ts';

/** Where the two sides of a file can be read, or why not. A side without either is empty. */
export interface ResolvedDiffPaths {
  leftPath: string | null;
  rightPath: string | null;
  leftError: string | null;
  rightError: string | null;
}

/** What a side holds, or why that can't be said. */
export type FetchedSide = { buf: Uint8Array; size: number; path?: string; error: null } | { buf: null; error: string };

export interface FetchedDiffContent {
  left: FetchedSide;
  right: FetchedSide;
}

export type FetchContent = (file: DiffModalFile) => Promise<FetchedDiffContent>;

/** Reads a file as far as a comparison can use it: of one that is too large for any, the beginning tells its kind. */
export async function readComparedFile(path: string): Promise<FetchedSide> {
  // What versions and servers keep of a link is where it leads.
  const target = await readLink(path);
  if (target !== undefined) {
    const buf = new TextEncoder().encode(target);
    return { buf, size: buf.length, path, error: null };
  }
  const { size } = await statPath(path);
  const buf = await (size > MAX_IMAGE_PREVIEW_BYTES ? readFileHead(path, SCANNED_BYTES) : loadFile(path));
  return { buf, size: Math.max(size, buf.length), path, error: null };
}

export async function fetchSide(path: string | null, error: string | null): Promise<FetchedSide> {
  if (error !== null) return { buf: null, error };
  if (path === null) return { buf: new Uint8Array(), size: 0, error: null };
  return readComparedFile(path).catch((failure: unknown) => ({ buf: null, error: errorToMessage(failure) }));
}

/** Someone who looks through a thousand pictures must not fill the memory with them. */
const KEPT_BYTES = 256 * 2 ** 20;

/**
 * Asks once where each file lies, and keeps what was read last. It remembers promises, so that whoever asks for a file
 * while it is being read gets the same content.
 */
export function cachedContent(
  resolvePaths: (file: DiffModalFile) => Promise<ResolvedDiffPaths>,
  keptBytes = KEPT_BYTES,
): FetchContent {
  const places = new Map<string, Promise<ResolvedDiffPaths>>();
  const contents = new Map<string, { content: Promise<FetchedDiffContent>; bytes: number }>();

  const read = async (file: DiffModalFile): Promise<FetchedDiffContent> => {
    const place = places.get(file.displayPath) ?? resolvePaths(file);
    places.set(file.displayPath, place);
    const { leftPath, leftError, rightPath, rightError } = await place;
    const [left, right] = await Promise.all([fetchSide(leftPath, leftError), fetchSide(rightPath, rightError)]);
    return { left, right };
  };
  const dropOldest = (): void => {
    let kept = 0;
    for (const [path, { bytes }] of [...contents].reverse()) {
      kept += bytes;
      if (bytes && kept > keptBytes) contents.delete(path);
    }
  };

  return (file) => {
    const known = contents.get(file.displayPath) ?? { content: read(file), bytes: 0 };
    contents.delete(file.displayPath);
    contents.set(file.displayPath, known);
    void known.content.then(({ left, right }) => {
      known.bytes = (left.buf?.length ?? 0) + (right.buf?.length ?? 0);
      dropOldest();
    });
    return known.content;
  };
}

/** What a file can be shown as. */
export type ComparedContent =
  | { kind: 'failed'; label: string; error: string }
  | { kind: 'text'; left: string; right: string }
  /** The type of the picture, where the path names one. */
  | { kind: 'binary'; mimeType: string | null }
  | { kind: 'too-large' };

const sizeOf = (side: FetchedSide): number => (side.buf ? side.size : 0);
const textOf = (side: FetchedSide): string => (side.buf ? toLfLineEndings(decodeText(side.buf)) : '');

export const isEitherLarger = ({ left, right }: FetchedDiffContent, limit: number): boolean =>
  sizeOf(left) > limit || sizeOf(right) > limit;

/** Decides what a file is shown as. A working copy that can't be read counts as empty. */
export function judgeContent(file: DiffModalFile, content: FetchedDiffContent): ComparedContent {
  const { left, right } = content;
  if (file.leftExpected && left.error !== null) return { kind: 'failed', label: file.leftLabel, error: left.error };
  if (!file.rightIsWorkingCopy && file.rightExpected && right.error !== null)
    return { kind: 'failed', label: file.rightLabel, error: right.error };
  if (file.isBinaryHint || [left, right].some(({ buf }) => buf && isBinary(buf)))
    return { kind: 'binary', mimeType: imageMimeType(file.displayPath) };
  if (isEitherLarger(content, MAX_TEXT_DIFF_BYTES)) return { kind: 'too-large' };
  return { kind: 'text', left: textOf(left), right: textOf(right) };
}
