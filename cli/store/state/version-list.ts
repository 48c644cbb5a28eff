import { isHash } from '../contents/objects.ts';

export interface Version {
  hash: string;
  /** The version before it; empty for a first one. */
  parent: string;
  /** Milliseconds since the epoch. */
  date: number;
  message: string;
  /** The hash of its root folder. */
  tree: string;
  /**
   * Its ground, which `groundOf` and `setGround` find here, and for each experiment, by id, the tree that was merged
   * last: the next merge base.
   */
  taken?: Record<string, string>;
  /** The mtime of the version's file when it had this message. */
  written?: number;
  /** The experiment that it was made in; nothing for Main. */
  experiment?: [id: string, label: string];
}

type Row = [
  hash: string,
  parent: string,
  date: number,
  message: string,
  tree: string,
  written?: number,
  taken?: Version['taken'],
  experiment?: Version['experiment'],
];

/** After so many single lookups, all rows are indexed. */
const few = 8;

/**
 * The versions of a store, parsed on demand: most commands need one or none, so they search the raw bytes of the list.
 * Status with 10,000 versions: 0.42 s with that, 0.60 s where each command indexes them all.
 */
export class VersionList {
  private readonly bytes: Buffer;
  private readonly onDamage: () => never;
  /** Versions that were looked up or added before the list was indexed. */
  private readonly single = new Map<string, Version>();
  private rows: Map<string, string | Version> | undefined;
  /** Versions that were added or replaced since the list was read. */
  readonly fresh = new Set<string>();
  /** Those that have left it since. */
  readonly gone = new Set<string>();

  constructor(bytes: Buffer, onDamage: () => never) {
    this.bytes = bytes;
    this.onDamage = onDamage;
  }

  static of(versions: Iterable<Version>): VersionList {
    const list = new VersionList(Buffer.of(), neverDamaged);
    list.rows = new Map(Array.from(versions, (version) => [version.hash, version]));
    return list;
  }

  get(hash: string): Version | undefined {
    if (!this.rows && isHash(hash)) {
      const known = this.single.get(hash);
      if (known) return known;
      const row = this.single.size < few ? placeIn(this.bytes, hash) : undefined;
      if (row) {
        const version = this.read(this.bytes.toString('utf8', ...row));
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
    this.fresh.add(version.hash);
    this.gone.delete(version.hash);
    (this.rows ?? this.single).set(version.hash, version);
  }

  delete(hash: string): void {
    if (this.all.delete(hash)) this.gone.add(hash);
  }

  get hashes(): string[] {
    return [...this.all.keys()];
  }

  *[Symbol.iterator](): Generator<Version> {
    for (const hash of this.hashes) yield this.get(hash)!;
  }

  /** Serializes the list. Unchanged rows are copied as bytes. */
  toParts(): (Buffer | string)[] {
    if (this.rows)
      return [Array.from(this.rows.values(), (row) => (typeof row === 'string' ? row : textOf(row))).join(',\n')];
    const added: string[] = [];
    const changes: { start: number; end: number; text: string }[] = [];
    for (const version of this.single.values()) {
      const text = textOf(version);
      const [start, end] = placeIn(this.bytes, version.hash) ?? [];
      if (start === undefined) added.push(text);
      else if (this.bytes.toString('utf8', start, end) !== text) changes.push({ start, end: end!, text });
    }
    const parts: (Buffer | string)[] = [];
    let done = 0;
    for (const { start, end, text } of changes.sort((a, b) => a.start - b.start)) {
      parts.push(this.bytes.subarray(done, start), text);
      done = end;
    }
    if (done < this.bytes.length) parts.push(this.bytes.subarray(done));
    for (const text of added) parts.push(parts.length ? `,\n${text}` : text);
    return parts;
  }

  private get all(): Map<string, string | Version> {
    if (this.rows) return this.rows;
    const rows = new Map<string, string | Version>();
    for (const line of this.bytes.length ? this.bytes.toString().split(',\n') : []) {
      const hash = line.slice(2, 66);
      // Checked because hashes become paths.
      if (!isHash(hash)) return this.onDamage();
      rows.set(hash, line);
    }
    for (const [hash, version] of this.single) rows.set(hash, version);
    return (this.rows = rows);
  }

  private read(text: string): Version {
    try {
      const [hash, parent, date, message, tree, written, taken, experiment] = JSON.parse(text) as Row;
      return {
        hash,
        parent,
        date,
        message,
        tree,
        ...(written !== undefined && { written }),
        ...(taken && { taken }),
        ...(experiment && { experiment }),
      };
    } catch {
      return this.onDamage();
    }
  }
}

/** The offset of a version's row. The pattern can't match inside a message, where JSON escapes the quotation mark. */
const startOf = (bytes: Buffer, hash: string): number =>
  // From the end, where the newest versions are.
  hash ? bytes.lastIndexOf(`["${hash}"`) : -1;

function placeIn(bytes: Buffer, hash: string): [start: number, end: number] | undefined {
  const start = startOf(bytes, hash);
  if (start < 0) return undefined;
  const end = bytes.indexOf(',\n', start);
  return [start, end < 0 ? bytes.length : end];
}

function textOf({ hash, parent, date, message, tree, written, taken, experiment }: Version): string {
  const row: Row = [hash, parent, date, message, tree];
  if (written !== undefined || taken || experiment) row.push(written ?? 0);
  if (taken || experiment) row.push(taken ?? {});
  if (experiment) row.push(experiment);
  return JSON.stringify(row);
}

const neverDamaged = (): never => {
  throw new Error('A list that was never bytes has no damage.');
};
