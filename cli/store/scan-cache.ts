import { readFileSync, rmSync } from 'node:fs';
import { cachePath, quietly, readCache, replaceQuietly, writeCache } from './cache-file.ts';
import type { Tasks } from './crew.ts';
import type { Known, Seen } from './folder-scan.ts';

/** What the last scan was made with, and the texts that hold what it saw: each is a JSON list of folders. */
export interface ScanCache {
  head: string;
  stage: string;
  rules: string;
  texts: Tasks;
  /** What is known of each text without reading it. */
  about: TextFacts[];
}

export interface TextFacts {
  /** The folders that it tells of, and their prints. */
  folders: string[];
  prints: number[];
  /** Whether all that it tells of is tracked and without a change. */
  isQuiet: boolean;
}

interface Header extends Omit<ScanCache, 'texts'> {
  /** Where each text ends. */
  ends: number[];
}

const layout = 5;

export function readScanCache(folder: string): ScanCache | undefined {
  const cache = readCache<Header>(folder, 'status', layout);
  if (!cache) return undefined;
  const { bytes, start } = cache;
  const { ends, ...header } = cache.header;
  if (bytes.byteLength !== start + (ends.at(-1) ?? 0)) return undefined;
  return { ...header, texts: { bytes, start, ends: Uint32Array.from(ends, (end) => start + end) } };
}

/** One that the last scan has left may serve again as it is. */
export interface CacheText {
  text: string | Buffer;
  about: TextFacts;
}

export function writeScanCache(
  folder: string,
  cache: Omit<ScanCache, 'texts' | 'about'>,
  texts: readonly CacheText[],
): void {
  let end = 0;
  const ends = texts.map(({ text }) => (end += Buffer.byteLength(text)));
  const about = texts.map((each) => each.about);
  const parts = texts.map(({ text }) => text);
  writeCache(folder, 'status', layout, { ...cache, about, ends } satisfies Header, parts);
}

/** The record of one folder, without reading the others. */
export function findSeen({ texts }: ScanCache, path: string): Seen | undefined {
  const at = Buffer.from(texts.bytes).indexOf(`{"path":${JSON.stringify(path)},`, texts.start);
  const i = at < 0 ? -1 : texts.ends.findIndex((end) => at < end);
  if (i < 0) return undefined;
  const text = Buffer.from(texts.bytes).toString('utf8', i ? texts.ends[i - 1] : texts.start, texts.ends[i]);
  return (JSON.parse(text) as Seen[]).find((seen) => seen.path === path);
}

/** Contents by folder and name that commands have read or written since the last scan. */
export type Learned = Map<string, Map<string, Known>>;

type LearnedRow = [folder: string, names: [name: string, known: Known][]];

/** A line for each command that has learned something. */
function learnedText(folder: string): string {
  try {
    return readFileSync(cachePath(folder, 'learned'), 'utf8');
  } catch {
    return '';
  }
}

export function readLearned(folder: string): Learned {
  const learned: Learned = new Map();
  try {
    for (const line of learnedText(folder).split('\n').slice(0, -1))
      for (const [path, names] of JSON.parse(line) as LearnedRow[])
        learned.set(path, new Map([...(learned.get(path) ?? []), ...names]));
  } catch {
    // Damaged: the other files are read again.
  }
  return learned;
}

/** Saves the next scan from reading files that have just been read or written. */
export function learn(folder: string, facts: Iterable<readonly [path: string, known: Known]>): void {
  const rows: LearnedRow[] = [];
  let [parent, names]: Partial<LearnedRow> = [];
  for (const [path, known] of facts) {
    const at = path.lastIndexOf('/');
    // Neighbours follow each other as a rule.
    if (!names || at !== parent!.length || !path.startsWith(parent!)) {
      parent = path.slice(0, Math.max(0, at));
      rows.push([parent, (names = [])]);
    }
    names.push([path.slice(at + 1), known]);
  }
  if (!rows.length) return;
  replaceQuietly(folder, cachePath(folder, 'learned'), [learnedText(folder), `${JSON.stringify(rows)}\n`]);
}

export function forgetLearned(folder: string): void {
  quietly(() => rmSync(cachePath(folder, 'learned'), { force: true }));
}
