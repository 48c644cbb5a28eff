import { isHash } from './objects.ts';

export interface Version {
  hash: string;
  /** The version before it; empty for a first one. */
  parent: string;
  /** In milliseconds, as all times here. */
  date: number;
  message: string;
  /** The object that lists the top folder. */
  tree: string;
  /** What Main and experiments had in common last, by their ids: the top folder that a merge goes by. */
  taken?: Record<string, string>;
  /** The time of the version's own file when it held this message. */
  written?: number;
}

type Row = [
  hash: string,
  parent: string,
  date: number,
  message: string,
  tree: string,
  written?: number,
  taken?: Version['taken'],
];

/** Whoever asks for more versions than this will ask for many. */
const few = 8;

/**
 * The versions of a store. Most commands need one of them or none, so they stay the text that the store has for them until
 * somebody asks for many.
 */
export class VersionList {
  private readonly text: string;
  private readonly onDamage: () => never;
  /** Those that somebody has asked for, or has put here, while all are one text. */
  private readonly single = new Map<string, Version>();
  private rows: Map<string, string | Version> | undefined;

  /** The text holds a row for each version. */
  constructor(text: string, onDamage: () => never) {
    this.text = text;
    this.onDamage = onDamage;
  }

  static of(versions: Iterable<Version>): VersionList {
    const list = new VersionList('', neverDamaged);
    list.rows = new Map(Array.from(versions, (version) => [version.hash, version]));
    return list;
  }

  get isRead(): boolean {
    return this.rows !== undefined;
  }

  get(hash: string): Version | undefined {
    if (!this.rows && isHash(hash)) {
      const known = this.single.get(hash);
      if (known) return known;
      const row = this.single.size < few ? rowIn(this.text, hash) : undefined;
      if (row) {
        const version = this.read(row);
        this.single.set(hash, version);
        return version;
      }
    }
    const row = this.all.get(hash);
    if (typeof row !== 'string') return row;
    const version = this.read(row);
    this.all.set(hash, version);
    return version;
  }

  has(hash: string): boolean {
    return this.all.has(hash);
  }

  put(version: Version): void {
    (this.rows ?? this.single).set(version.hash, version);
  }

  delete(hash: string): void {
    this.all.delete(hash);
  }

  get hashes(): string[] {
    return [...this.all.keys()];
  }

  *[Symbol.iterator](): Generator<Version> {
    for (const hash of this.hashes) yield this.get(hash)!;
  }

  toText(): string {
    if (this.rows)
      return Array.from(this.rows.values(), (row) => (typeof row === 'string' ? row : textOf(row))).join(',\n');
    let { text } = this;
    for (const version of this.single.values()) {
      const [before, now] = [rowIn(text, version.hash), textOf(version)];
      if (!before) text += (text && ',\n') + now;
      else if (before !== now) text = text.replace(before, () => now);
    }
    return text;
  }

  private get all(): Map<string, string | Version> {
    if (this.rows) return this.rows;
    const rows = new Map<string, string | Version>();
    for (const line of this.text ? this.text.split(',\n') : []) {
      const hash = line.slice(2, 66);
      // Their names become paths.
      if (!isHash(hash)) return this.onDamage();
      rows.set(hash, line);
    }
    for (const [hash, version] of this.single) rows.set(hash, version);
    return (this.rows = rows);
  }

  private read(text: string): Version {
    try {
      const [hash, parent, date, message, tree, written, taken] = JSON.parse(text) as Row;
      return { hash, parent, date, message, tree, ...(written !== undefined && { written }), ...(taken && { taken }) };
    } catch {
      return this.onDamage();
    }
  }
}

/** Inside of a message, a quotation mark never follows a bracket: it is written with a backslash. */
function rowIn(text: string, hash: string): string | undefined {
  const start = text.indexOf(`["${hash}"`);
  if (start < 0) return undefined;
  const end = text.indexOf(',\n', start);
  return text.slice(start, end < 0 ? undefined : end);
}

function textOf({ hash, parent, date, message, tree, written, taken }: Version): string {
  const row: Row = [hash, parent, date, message, tree];
  if (written !== undefined || taken) row.push(written ?? 0);
  if (taken) row.push(taken);
  return JSON.stringify(row);
}

const neverDamaged = (): never => {
  throw new Error('A list that was never text has no damage.');
};
