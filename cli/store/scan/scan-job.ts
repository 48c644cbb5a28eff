import { textOf, type Tasks } from '../threads/crew.ts';
import type { Jobs } from '../threads/jobs.ts';
import { currentFolder } from '../disk/files.ts';
import { scanFolder, seenAgain, unseen, type Comparison, type Known, type Seen } from './folder-scan.ts';
import { OnceIgnored, type LiftedHere } from './once-ignored.ts';
import { Rules } from './rules.ts';
import { parseSeen } from './scan-cache.ts';
import type { State } from '../state/model.ts';
import { CurrentReader } from '../contents/tree.ts';

export interface ScanSetting {
  root: string;
  /** The folder of the store. */
  folder: string;
  head: string;
  stage: string;
  tracked: State['tracked'];
  patterns: string;
  lifted: LiftedHere[];
  hasOwnList: boolean;
  everything: boolean;
  isCareful?: boolean;
  /** Whether the last scan was made with the same versions, and with the same rules. */
  sameVersions: boolean;
  sameRules: boolean;
  /** Folders whose fingerprint is the same as at the last scan. */
  unchanged: ReadonlySet<string>;
  /** Also lists unchanged tracked files. */
  untouched: boolean;
  /** `Learned` in shared memory: the index of each folder's text, and the texts. */
  learned: { folders: Map<string, number>; texts: Tasks };
}

/** A path with its status bits. */
export interface Found {
  path: string;
  state: number;
  isFolder: boolean;
}

/** The same for many paths, packed for `postMessage`. */
export interface FoundTexts {
  paths: string;
  /** The status bits shifted by one; the lowest bit marks a folder. */
  marks: number[];
}

const packed = (found: readonly Found[]): FoundTexts => ({
  paths: found.map(({ path }) => path).join('\0'),
  marks: found.map(({ state, isFolder }) => state * 2 + Number(isFolder)),
});

export function unpacked({ paths, marks }: FoundTexts): Found[] {
  if (!marks.length) return [];
  return paths.split('\0').map((path, i) => ({ path, state: marks[i]! >> 1, isFolder: marks[i]! % 2 === 1 }));
}

export interface FolderText extends Pick<Seen, 'path' | 'print'> {
  /** The folder's `Seen` as JSON, and how many names it has. */
  text: string;
  count: number;
  /** Whether nothing in it has a status. */
  isQuiet: boolean;
}

export interface Scanned {
  found: FoundTexts;
  /** The new cache entries; nothing when the old ones are still right. */
  folders: FolderText[] | undefined;
  /** Folders that were scanned the last time and aren't any more. */
  left: string[];
}

export function comparisonOf(setting: ScanSetting): Comparison {
  const { learned, root, lifted } = setting;
  const rules = new Rules(setting.tracked, setting.patterns);
  return {
    ...setting,
    rules,
    once: new OnceIgnored(root, rules, lifted),
    reader: new CurrentReader(setting.folder, setting.isCareful),
    known(folder) {
      const i = learned.folders.get(folder);
      return new Map(i === undefined ? [] : (JSON.parse(textOf(learned.texts, i)) as [string, Known][]));
    },
  };
}

export function start(setting: ScanSetting, isHelper: boolean): Jobs {
  const comparison = comparisonOf(setting);
  return {
    /** Checks cached folders, and scans those again that have changed. */
    again(task) {
      const seen = parseSeen(task);
      if (!seen) return undefined;
      const before = isHelper ? undefined : currentFolder();
      try {
        return scanAgain(comparison, setting, seen, before !== undefined);
      } finally {
        if (before !== undefined) process.chdir(before);
      }
    },
    /** Lists the status of unchanged folders from the cache. */
    tell(task): Scanned | undefined {
      const found: Found[] = [];
      const seen = parseSeen(task);
      for (const each of seen ?? []) collect(each, setting.untouched, found);
      return seen && { found: packed(found), left: [], folders: undefined };
    },
    /** Scans a folder and all below it, without a cache. */
    through: (path) => scanThrough(comparison, setting, path),
  };
}

/** The cached result of a folder, if it is still right. */
function stillSeen(comparison: Comparison, setting: ScanSetting, last: Seen, mayEnter: boolean): Seen | undefined {
  const { path } = last;
  if (setting.unchanged.has(path)) return last;
  const { head, stage, reader, root } = comparison;
  const sameVersions =
    setting.sameVersions ||
    (reader.folderHash(head, path) === last.head && reader.folderHash(stage, path) === last.stage);
  const isKnown = setting.sameRules && sameVersions && !setting.learned.folders.has(path);
  return isKnown ? seenAgain(root, last, mayEnter) : undefined;
}

function scanAgain(comparison: Comparison, setting: ScanSetting, known: Seen[], mayEnter: boolean): Scanned {
  const found: Found[] = [];
  const left: string[] = [];
  const now: Seen[] = [];
  for (const last of known) {
    const { path } = last;
    const same = stillSeen(comparison, setting, last, mayEnter);
    if (same) {
      now.push(same);
      collect(same, setting.untouched, found);
      continue;
    }
    // If the folder has just been deleted, scanning its parent reports it in `left`.
    const seen = scanFolder(comparison, path, last) ?? { ...unseen, path };
    now.push(seen);
    collect(seen, setting.untouched, found);
    const before = new Set(entered(last));
    for (const inner of entered(seen))
      if (!before.delete(inner))
        walk(comparison, inner, (each) => (now.push(each), collect(each, setting.untouched, found)));
    for (const gone of before) left.push(gone);
  }
  const same = now.length === known.length && now.every((seen, i) => seen === known[i]);
  return { found: packed(found), left, folders: same ? undefined : now.map(textFor) };
}

function scanThrough(comparison: Comparison, { untouched }: ScanSetting, path: string): Scanned {
  const found: Found[] = [];
  const folders: FolderText[] = [];
  walk(comparison, path, (seen) => {
    folders.push(textFor(seen));
    collect(seen, untouched, found);
  });
  return { found: packed(found), left: [], folders };
}

function walk(comparison: Comparison, path: string, visit: (seen: Seen) => void): void {
  const seen = scanFolder(comparison, path) ?? { ...unseen, path };
  visit(seen);
  for (const inner of entered(seen)) walk(comparison, inner, visit);
}

/** The subfolders that are scanned too. */
export function entered({ path, names, kinds }: Seen): string[] {
  const inner: string[] = [];
  for (let i = kinds.indexOf('D'); i >= 0; i = kinds.indexOf('D', i + 1))
    inner.push(path ? `${path}/${names[i]}` : names[i]!);
  return inner;
}

export function textFor(seen: Seen): FolderText {
  const { path, print, names, states, missing } = seen;
  const isQuiet = !missing.length && !states.some(Boolean);
  return { path, print, text: JSON.stringify(seen), count: names.length, isQuiet };
}

/** Adds the status of everything in a folder to `found`. */
export function collect({ path, names, kinds, states, missing }: Seen, untouched: boolean, found: Found[]): void {
  for (let i = 0; i < names.length; i++) {
    const kind = kinds[i]!;
    const state = states[i]!;
    if (state || (untouched && kind !== kind.toLowerCase()))
      found.push({ path: path ? `${path}/${names[i]}` : names[i]!, state, isFolder: kind === 'D' || kind === 'd' });
  }
  for (const [gone, state] of missing) found.push({ path: gone, state, isFolder: false });
}
