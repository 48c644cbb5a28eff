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
  /** For experiments that it has taken over: the top folder that each of them had then, by id. */
  taken?: Record<string, string>;
  /** The time of the version's own file when it held this message. */
  written?: number;
}

/** A parent of 0 is the version of the row before. */
type Row = [
  hash: string,
  parent: string | 0,
  date: number,
  message: string,
  tree: string,
  written?: number,
  taken?: Version['taken'],
];

/**
 * The versions of a store. Most commands need none of them, or only the top folder of one, so they are kept as the text
 * that the store has for them, a row for each, until somebody asks for more.
 */
export class VersionList {
  private readonly text: string;
  private readonly onDamage: () => never;
  private read: Map<string, Version> | undefined;

  constructor(text: string, onDamage: () => never) {
    this.text = text;
    this.onDamage = onDamage;
  }

  static of(versions: Iterable<Version>): VersionList {
    const list = new VersionList('', neverDamaged);
    for (const version of versions) list.put(version);
    return list;
  }

  get(hash: string): Version | undefined {
    return this.all.get(hash);
  }

  has(hash: string): boolean {
    return this.all.has(hash);
  }

  put(version: Version): void {
    this.all.set(version.hash, version);
  }

  delete(hash: string): void {
    this.all.delete(hash);
  }

  [Symbol.iterator](): Iterator<Version> {
    return this.all.values();
  }

  /** The top folder of a version, without a look at the others; empty when there is no such version. */
  treeOf(hash: string): string {
    if (this.read) return this.read.get(hash)?.tree ?? '';
    const start = hash ? this.text.indexOf(`["${hash}",`) : -1;
    if (start < 0) return '';
    const end = this.text.indexOf('\n', start);
    try {
      const row = JSON.parse(this.text.slice(start, end < 0 ? undefined : end).replace(/,$/, '')) as Row;
      return row[4];
    } catch {
      return this.onDamage();
    }
  }

  toText(): string {
    if (!this.read) return this.text;
    const rows: string[] = [];
    let last = '';
    for (const { hash, parent, date, message, tree, written, taken } of this.read.values()) {
      const row: Row = [hash, parent && parent === last ? 0 : parent, date, message, tree];
      if (written || taken) row.push(written ?? 0);
      if (taken) row.push(taken);
      rows.push(JSON.stringify(row));
      last = hash;
    }
    return rows.join(',\n');
  }

  private get all(): Map<string, Version> {
    return (this.read ??= this.readAll());
  }

  private readAll(): Map<string, Version> {
    const versions = new Map<string, Version>();
    let last = '';
    let rows: Row[];
    try {
      rows = JSON.parse(`[${this.text}]`) as Row[];
    } catch {
      return this.onDamage();
    }
    for (const [hash, parent, date, message, tree, written, taken] of rows) {
      // Their names become paths.
      if (!isHash(hash)) return this.onDamage();
      const version: Version = { hash, parent: parent === 0 ? last : parent, date, message, tree };
      if (written) version.written = written;
      if (taken) version.taken = taken;
      versions.set(hash, version);
      last = hash;
    }
    return versions;
  }
}

const neverDamaged = (): never => {
  throw new Error('A list that was never text has no damage.');
};
