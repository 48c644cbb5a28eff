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

/**
 * The versions of a store. Most commands need one of them or none, so each stays the text that the store has for it until
 * somebody asks for it.
 */
export class VersionList {
  private readonly text: string;
  private readonly onDamage: () => never;
  private rows: Map<string, string | Version> | undefined;

  /** The text holds a row for each version. */
  constructor(text: string, onDamage: () => never) {
    this.text = text;
    this.onDamage = onDamage;
  }

  static of(versions: Iterable<Version>): VersionList {
    const list = new VersionList('', neverDamaged);
    for (const version of versions) list.put(version);
    return list;
  }

  get isRead(): boolean {
    return this.rows !== undefined;
  }

  get(hash: string): Version | undefined {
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
    this.all.set(version.hash, version);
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
    if (!this.rows) return this.text;
    return Array.from(this.rows.values(), (row) => (typeof row === 'string' ? row : textOf(row))).join(',\n');
  }

  private get all(): Map<string, string | Version> {
    if (this.rows) return this.rows;
    const rows = new Map<string, string>();
    for (const line of this.text ? this.text.split(',\n') : []) {
      const hash = line.slice(2, 66);
      // Their names become paths.
      if (!isHash(hash)) return this.onDamage();
      rows.set(hash, line);
    }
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

function textOf({ hash, parent, date, message, tree, written, taken }: Version): string {
  const row: Row = [hash, parent, date, message, tree];
  if (written !== undefined || taken) row.push(written ?? 0);
  if (taken) row.push(taken);
  return JSON.stringify(row);
}

const neverDamaged = (): never => {
  throw new Error('A list that was never text has no damage.');
};
