import { closeSync, mkdirSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { readStored } from './digest.ts';
import { createFile, replaceWith } from './files.ts';

// What saves time and nothing else: where such a file is missing, damaged or can't be written, everything works without
// it. Each begins with a line of JSON, and what belongs to it follows.

interface Line {
  layout: number;
  home: string;
}

/**
 * What only the folder of this very store is called. What came along with a workspace from elsewhere has another one,
 * and could say anything: it is not believed.
 */
function homeOf(folder: string): string {
  const { ino, birthtimeMs } = statSync(folder);
  return `${ino}-${birthtimeMs}`;
}

export const cachePath = (folder: string, name: string): string => join(folder, 'cache', name);

/** What the line says, and the bytes that follow it. */
export function readCache<H>(folder: string, name: string, layout: number): { header: H; rest: Buffer } | undefined {
  try {
    const bytes = readStored(cachePath(folder, name));
    const start = bytes.indexOf('\n') + 1;
    const { layout: own, home, ...header } = JSON.parse(bytes.toString('utf8', 0, start)) as Line;
    return own === layout && home === homeOf(folder) ? { header: header as H, rest: bytes.subarray(start) } : undefined;
  } catch {
    return undefined;
  }
}

/** `layout` is counted up when the form changes, so that older files are not misread. */
export function writeCache(
  folder: string,
  name: string,
  layout: number,
  header: object,
  parts: readonly (string | Uint8Array)[],
): void {
  quietly(() => {
    const line = `${JSON.stringify({ layout, home: homeOf(folder), ...header })}\n`;
    replaceQuietly(folder, cachePath(folder, name), [line, ...parts]);
  });
}

export function replaceQuietly(folder: string, path: string, parts: readonly (string | Uint8Array)[]): void {
  quietly(() => {
    mkdirSync(dirname(path), { recursive: true });
    replaceWith(folder, path, (temporary) => {
      const file = createFile(temporary);
      try {
        for (const part of parts) writeFileSync(file, part);
      } finally {
        closeSync(file);
      }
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
