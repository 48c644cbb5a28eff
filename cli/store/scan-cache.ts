import { existsSync, openSync, readdirSync, readSync, rmSync } from 'node:fs';
import { cachePath, quietly, readCache, replaceQuietly, writeCache } from './cache-file.ts';
import { readFlags, readStored, withFile } from './digest.ts';
import { statsAt, uniqueEnding } from './files.ts';
import type { Known, Seen } from './folder-scan.ts';

/** What the last scan was made with, and what it left. */
export interface ScanCache {
  head: string;
  stage: string;
  rules: string;
  texts: KeptText[];
}

/** What is known without reading of a text that holds what a scan saw: a JSON list of folders. */
export interface TextFacts {
  /** The folders that it tells of, and their prints. */
  folders: string[];
  prints: number[];
  /** Whether all that it tells of is tracked and without a change. */
  isQuiet: boolean;
}

/** One that a scan has left. It may serve again as it is. */
export interface KeptText extends TextFacts {
  /** A file beside the cache, where the text begins there, and how many bytes it has. */
  place: [file: string, start: number, length: number];
}

export type CacheText = KeptText | (TextFacts & { text: string });

const layout = 6;

export const readScanCache = (folder: string): ScanCache | undefined =>
  readCache<ScanCache>(folder, 'status', layout)?.header;

/** Reads a text; one that is lost is empty. */
export function readText(folder: string, { place: [name, start, length] }: KeptText): Buffer {
  const text = Buffer.allocUnsafeSlow(length);
  try {
    const read = withFile(openSync(cachePath(folder, name), readFlags), (file) =>
      readSync(file, text, 0, length, start),
    );
    return text.subarray(0, read);
  } catch {
    return text.subarray(0, 0);
  }
}

/** Texts that are new lie in a file of their own, until there are so many that all of them are put together. */
const mostFiles = 16;
/** Other runs may be about to use the last files that this one has no use for, if they are younger than a minute. */
const mostUnused = 3;
const minute = 60_000;

export function writeScanCache(folder: string, cache: Omit<ScanCache, 'texts'>, texts: readonly CacheText[]): void {
  const known = new Set(texts.flatMap((each) => ('place' in each ? each.place[0] : [])));
  const isTooMany = known.size >= mostFiles;
  const name = `texts-${uniqueEnding()}`;
  const parts: (string | Buffer)[] = [];
  let end = 0;
  const kept = texts.map((each): KeptText => {
    if ('place' in each && !isTooMany) return each;
    const { folders, prints, isQuiet } = each;
    const text = 'text' in each ? each.text : readText(folder, each);
    const [start, length] = [end, Buffer.byteLength(text)];
    parts.push(text);
    end += length;
    return { folders, prints, isQuiet, place: [name, start, length] };
  });
  const used = isTooMany ? new Set<string>() : known;
  if (parts.length) {
    replaceQuietly(folder, cachePath(folder, name), parts);
    used.add(name);
  }
  // Another run may have cleared one away meanwhile. Then it has left what serves as well.
  if (![...used].every((each) => existsSync(cachePath(folder, each)))) return;
  writeCache(folder, 'status', layout, { ...cache, texts: kept } satisfies ScanCache, []);
  quietly(() => {
    const unused = readdirSync(cachePath(folder, ''))
      .filter((each) => each.startsWith('texts-') && !used.has(each))
      .map((each) => ({ path: cachePath(folder, each), time: statsAt(cachePath(folder, each))?.mtimeMs ?? 0 }))
      .sort((a, b) => b.time - a.time);
    for (const [i, { path, time }] of unused.entries())
      if (i >= mostUnused || Date.now() - time > minute) rmSync(path, { force: true });
  });
}

/** The record of one folder, without reading many others. */
export function findSeen(folder: string, { texts }: ScanCache, path: string): Seen | undefined {
  const text = texts.find(({ folders }) => folders.includes(path));
  return text && parseSeen(readText(folder, text).toString())?.find((seen) => seen.path === path);
}

/** The records in a text; nothing when it is lost, or damaged by a crash. */
export function parseSeen(text: string): Seen[] | undefined {
  try {
    return JSON.parse(text) as Seen[];
  } catch {
    return undefined;
  }
}

/** Contents by folder and name that commands have read or written since the last scan. */
export type Learned = Map<string, Map<string, Known>>;

type LearnedRow = [folder: string, names: [name: string, known: Known][]];

/** A line for each command that has learned something. */
function learnedText(folder: string): string {
  try {
    return readStored(cachePath(folder, 'learned')).toString();
  } catch {
    return '';
  }
}

export function readLearned(folder: string): Learned {
  const learned: Learned = new Map();
  for (const line of learnedText(folder).split('\n').slice(0, -1))
    try {
      for (const [path, names] of JSON.parse(line) as LearnedRow[]) {
        const known = learned.get(path) ?? new Map<string, Known>();
        for (const [name, fact] of names) known.set(name, fact);
        learned.set(path, known);
      }
    } catch {
      // Damaged: these files are read again.
    }
  return learned;
}

/** Saves the next scan from reading files that have just been read or written. */
export function learn(folder: string, facts: Iterable<readonly [path: string, known: Known]>): void {
  const rows: LearnedRow[] = [];
  let [parent, names]: Partial<LearnedRow> = [];
  for (const [path, known] of facts) {
    const at = path.lastIndexOf('/');
    const end = Math.max(0, at);
    // Neighbours follow each other as a rule.
    if (!names || end !== parent!.length || !path.startsWith(parent!)) {
      parent = path.slice(0, end);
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
