import { errorToMessage } from '../../backend/index.ts';
import { loadFile, readFileHead, statPath } from '../../core/index.ts';
import {
  decodeText,
  hasNulByte,
  imageMimeType,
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
export type FetchedSide = { buf: Uint8Array; size: number; error: null } | { buf: null; error: string };

export interface FetchedDiffContent {
  left: FetchedSide;
  right: FetchedSide;
}

export type FetchContent = (file: DiffModalFile) => Promise<FetchedDiffContent>;

/** Reads a file as far as a comparison can use it: of one that is too large for any, the beginning tells its kind. */
export async function readComparedFile(path: string): Promise<FetchedSide> {
  const { size } = await statPath(path);
  const buf = await (size > MAX_IMAGE_PREVIEW_BYTES ? readFileHead(path, SCANNED_BYTES) : loadFile(path));
  return { buf, size: Math.max(size, buf.length), error: null };
}

export async function fetchSide(path: string | null, error: string | null): Promise<FetchedSide> {
  if (error !== null) return { buf: null, error };
  if (path === null) return { buf: new Uint8Array(), size: 0, error: null };
  return readComparedFile(path).catch((failure: unknown) => ({ buf: null, error: errorToMessage(failure) }));
}

/** Remembers the promises, so that whoever asks for a file while it is being read gets the same content. */
export function cachedContent(resolvePaths: (file: DiffModalFile) => Promise<ResolvedDiffPaths>): FetchContent {
  const contents = new Map<string, Promise<FetchedDiffContent>>();
  const fetchBoth = async (file: DiffModalFile): Promise<FetchedDiffContent> => {
    const { leftPath, leftError, rightPath, rightError } = await resolvePaths(file);
    const [left, right] = await Promise.all([fetchSide(leftPath, leftError), fetchSide(rightPath, rightError)]);
    return { left, right };
  };
  return (file) => {
    const known = contents.get(file.displayPath) ?? fetchBoth(file);
    contents.set(file.displayPath, known);
    return known;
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
const isBinary = (side: FetchedSide): boolean => side.buf !== null && hasNulByte(side.buf);
const textOf = (side: FetchedSide): string => (side.buf ? toLfLineEndings(decodeText(side.buf)) : '');

export const isEitherLarger = ({ left, right }: FetchedDiffContent, limit: number): boolean =>
  sizeOf(left) > limit || sizeOf(right) > limit;

/** Decides what a file is shown as. A working copy that can't be read counts as empty. */
export function judgeContent(file: DiffModalFile, content: FetchedDiffContent): ComparedContent {
  const { left, right } = content;
  if (file.leftExpected && left.error !== null) return { kind: 'failed', label: file.leftLabel, error: left.error };
  if (!file.rightIsWorkingCopy && file.rightExpected && right.error !== null)
    return { kind: 'failed', label: file.rightLabel, error: right.error };
  if (file.isBinaryHint || isBinary(left) || isBinary(right))
    return { kind: 'binary', mimeType: imageMimeType(file.displayPath) };
  if (isEitherLarger(content, MAX_TEXT_DIFF_BYTES)) return { kind: 'too-large' };
  return { kind: 'text', left: textOf(left), right: textOf(right) };
}
