import { mkdirSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { crc32 } from 'node:zlib';
import { readStored } from './digest.ts';
import { replaceWith } from './files.ts';

// Caches: everything works without them, so a failure to read or write one is ignored. Each begins with a header, a
// line of JSON, and raw bytes follow.

interface Line {
  layout: number;
  home: string;
  /** Last in the line: the checksum of all else, since a wrong letter can leave JSON. Older programs wrote none. */
  sum?: number;
}

const sumStart = ',"sum":';

const sumOf = (parts: readonly (string | Uint8Array)[]): number => parts.reduce((sum, part) => crc32(part, sum), 0);

/**
 * Identifies this folder on this disk. A cache that was copied or downloaded with the workspace has another identity,
 * and is ignored: it could claim that changed files are unchanged.
 */
export function homeOf(folder: string): string {
  const { ino, birthtimeMs } = statSync(folder);
  return `${ino}-${birthtimeMs}`;
}

/**
 * Whether an identity is that of this folder, also where the disk has got new numbers for its files since, as some do
 * whenever they are connected. On Linux no program can choose the time when a folder is made, so that tells enough.
 */
export function isHome(folder: string, home: string | undefined): boolean {
  const own = homeOf(folder);
  const birth = own.slice(own.indexOf('-'));
  return home === own || (process.platform === 'linux' && birth !== '-0' && `${home}`.endsWith(birth));
}

export const cachePath = (folder: string, name: string): string => join(folder, 'cache', name);

/** Returns the header and the bytes after it. */
export function readCache<H>(folder: string, name: string, layout: number): { header: H; rest: Buffer } | undefined {
  try {
    const bytes = readStored(cachePath(folder, name));
    const start = bytes.indexOf('\n') + 1;
    const { layout: own, home, sum, ...header } = JSON.parse(bytes.toString('utf8', 0, start)) as Line;
    if (own !== layout || home !== homeOf(folder)) return undefined;
    const rest = bytes.subarray(start);
    const isWhole = sum === undefined || sum === sumOf([bytes.subarray(0, bytes.lastIndexOf(sumStart, start)), rest]);
    return isWhole ? { header: header as H, rest } : undefined;
  } catch {
    return undefined;
  }
}

/** `layout` is the version of the format: files with another one are ignored. */
export function writeCache(
  folder: string,
  name: string,
  layout: number,
  header: object,
  parts: readonly (string | Uint8Array)[],
): void {
  quietly(() => {
    const line = JSON.stringify({ layout, home: homeOf(folder), ...header }).slice(0, -1);
    replaceQuietly(folder, cachePath(folder, name), [`${line}${sumStart}${sumOf([line, ...parts])}}\n`, ...parts]);
  });
}

export function replaceQuietly(folder: string, path: string, parts: readonly (string | Uint8Array)[]): void {
  quietly(() => {
    mkdirSync(dirname(path), { recursive: true });
    replaceWith(folder, path, (file) => {
      for (const part of parts) writeFileSync(file, part);
    });
  });
}

export function quietly(work: () => void): void {
  try {
    work();
  } catch (error) {
    if (!(error instanceof Error && 'code' in error)) throw error;
  }
}
