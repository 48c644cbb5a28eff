import { lstatSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import type { Jobs } from './crew.ts';
import { mayChangeUnseen, stampOf, type Known } from './folder-scan.ts';
import { ObjectWriter } from './objects.ts';
import type { Item } from './tree.ts';

/** What became of one path: its item, and what the next scan may rely on; nothing when the file has gone. */
export type Kept = { item: Item; known: Known | undefined } | undefined;

export function start({ root, folder }: { root: string; folder: string }): Jobs {
  const writer = new ObjectWriter(folder);
  return {
    keep: (task) => (JSON.parse(task) as string[]).map((path) => keep(writer, join(root, path))),
    flush: () => writer.flush(),
    rename: () => writer.rename(),
    syncNames: () => writer.syncNames(),
    discard: () => writer.discard(),
  };
}

function keep(writer: ObjectWriter, path: string): Kept {
  try {
    return isLink(path) ? keepLink(writer, path) : keepFile(writer, path);
  } catch (error) {
    if (['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code!)) return undefined;
    throw error;
  }
}

const isLink = (path: string): boolean => lstatSync(path).isSymbolicLink();

function keepFile(writer: ObjectWriter, path: string): Kept {
  const { hash, size, stats } = writer.putFile(path);
  const item: Item = { type: 'F', hash, size, mtime: Math.trunc(stats.mtimeMs) };
  return {
    item: stats.mode & 0o100 ? { ...item, executable: true } : item,
    known: mayChangeUnseen(stats) ? undefined : [size, stampOf(stats), hash],
  };
}

function keepLink(writer: ObjectWriter, path: string): Kept {
  const target = readlinkSync(path);
  const mtime = Math.trunc(lstatSync(path).mtimeMs);
  return { item: { type: 'L', hash: writer.put(target), size: Buffer.byteLength(target), mtime }, known: undefined };
}
