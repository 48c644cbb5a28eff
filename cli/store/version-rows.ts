import { manyVersions, type Field } from './many-versions.ts';

const hashLength = 64;
/** One without parent, message and files takes a little more. */
const shortestRow = 70;
const quote = 0x22;

/** What is asked of thousands of rows. Room that is not used costs nothing. */
const columnsFor = (most: number) => ({
  /** Where each row begins in the bytes, and where its message does and ends. */
  starts: new Int32Array(most),
  messages: new Int32Array(most),
  messageEnds: new Int32Array(most),
  /** Whether a character of the message is written in another way. */
  escaped: new Uint8Array(most),
  /** The rows of the versions before; -1 where there is none. */
  parents: new Int32Array(most),
  dates: new Float64Array(most),
  /** The time of each version's own file when it held this message; 0 when nobody knows. */
  written: new Float64Array(most),
});
type Columns = ReturnType<typeof columnsFor>;

/**
 * What the store says of its versions, a row for each: ["hash","parent",date,"message","tree",written,taken]. All of it
 * stays as it is until somebody asks, since a record for each of some thousand versions costs many times as much.
 */
export class VersionRows {
  readonly bytes: Buffer;
  readonly count: number;
  private readonly onDamage: () => never;
  private readonly columns: Columns;

  constructor(bytes: Buffer, onDamage: () => never) {
    this.bytes = bytes;
    this.onDamage = onDamage;
    this.columns = columnsFor(Math.ceil(bytes.length / shortestRow));
    const count = manyVersions()?.findRows(bytes, ...Object.values(this.columns)) ?? -1;
    this.count = count < 0 ? (findRows(bytes, this.columns) ?? onDamage()) : count;
  }

  /** The row of a version. */
  get(hash: string): number | undefined {
    const start = startOf(this.bytes, hash);
    return start < 0 ? undefined : this.columns.starts.indexOf(start);
  }

  dateOf(row: number): number {
    return this.columns.dates[row]!;
  }

  follow(starts: readonly (number | undefined)[], last: number | undefined): number[] {
    const { parents } = this.columns;
    const isFound = new Uint8Array(this.count);
    const found: number[] = [];
    for (const start of starts)
      for (let at = start ?? -1; at >= 0 && !isFound[at]; at = at === last ? -1 : parents[at]!) {
        isFound[at] = 1;
        found.push(at);
      }
    return found;
  }

  /** For each of some versions the place in their list of the one before it; -1 where that isn't among them. */
  before(rows: readonly number[]): Int32Array {
    const { parents } = this.columns;
    const places = new Int32Array(this.count).fill(-1);
    for (let i = 0; i < rows.length; i++) places[rows[i]!] = i;
    const before = new Int32Array(rows.length);
    for (let i = 0; i < rows.length; i++) before[i] = places[parents[rows[i]!]!] ?? -1;
    return before;
  }

  hashOf(row: number): string {
    const start = this.columns.starts[row]! + 2;
    return this.bytes.toString('latin1', start, start + hashLength);
  }

  /** Where the hashes of some versions begin and end in the bytes. */
  hashes(rows: readonly number[]): Int32Array {
    const { starts } = this.columns;
    const places = new Int32Array(2 * rows.length);
    for (let i = 0; i < rows.length; i++) {
      const start = starts[rows[i]!]! + 2;
      places[2 * i] = start;
      places[2 * i + 1] = start + hashLength;
    }
    return places;
  }

  /** The same for the versions before them, even for those that have gone since, or only `left` ones. */
  parents(rows: readonly number[], which: 'all' | 'left'): Int32Array {
    const { parents } = this.columns;
    const places = this.hashes(rows);
    for (let i = 0; i < rows.length; i++) {
      const start = places[2 * i + 1]! + 3;
      const isThere = which === 'left' ? parents[rows[i]!]! >= 0 : this.bytes[start] !== quote;
      places[2 * i] = start;
      places[2 * i + 1] = isThere ? start + hashLength : start;
    }
    return places;
  }

  /** The messages of some versions, as fields of their records. Some may have been given others. */
  messages(tag: number, rows: readonly number[], others: ReadonlyMap<number, string>): Field[] {
    const { messages, messageEnds, escaped } = this.columns;
    const plain = new Int32Array(2 * rows.length);
    const made = new Int32Array(2 * rows.length);
    const texts: Buffer[] = [];
    let size = 0;
    for (let i = 0; i < rows.length; i++) {
      const row = rows[i]!;
      const text = others.get(row) ?? (escaped[row] ? this.messageAt(row) : undefined);
      if (text === undefined) {
        plain[2 * i] = messages[row]!;
        plain[2 * i + 1] = messageEnds[row]!;
      } else {
        const bytes = Buffer.from(text);
        texts.push(bytes);
        made[2 * i] = size;
        made[2 * i + 1] = size += bytes.length;
      }
    }
    return [
      { tag, texts: this.bytes, places: plain },
      { tag, texts: Buffer.concat(texts), places: made },
    ];
  }

  private messageAt(row: number): string {
    const { messages, messageEnds } = this.columns;
    try {
      return JSON.parse(this.bytes.toString('utf8', messages[row]! - 1, messageEnds[row]! + 1)) as string;
    } catch {
      return this.onDamage();
    }
  }

  /** The time of the version's own file when it held this message; 0 when nobody knows. */
  writtenOf(row: number): number {
    return this.columns.written[row]!;
  }
}

/** Where the row of a version begins. Inside of a message, a quotation mark never follows a bracket. */
export const startOf = (bytes: Buffer, hash: string): number =>
  // Most are asked for new versions, which stand at the end.
  hash ? bytes.lastIndexOf(`["${hash}"`) : -1;

const rowPattern =
  /\["([\da-f]{64})","([\da-f]{64}|)",([-+.e\d]+),"([^"\\\0\n]*(?:\\.[^"\\\0\n]*)*)","(?:[\da-f]{64}|)"(?:,([-+.e\d]+))?[^\0\n]*(?:\n|$)/y;

/** Reads every row that there can be. Returns their number; nothing when they are damaged. */
function findRows(
  bytes: Buffer,
  { starts, messages, messageEnds, escaped, parents, dates, written }: Columns,
): number | undefined {
  const text = bytes.toString('latin1');
  const rows = new Map<string, number>();
  const before: string[] = [];
  rowPattern.lastIndex = 0;
  for (let start = 0; start < text.length; start = rowPattern.lastIndex) {
    const [, hash = '', parent = '', date = '', message = '', time = '0'] = rowPattern.exec(text) ?? [];
    const row = before.push(parent) - 1;
    starts[row] = start;
    messages[row] = start + `["${hash}","${parent}",${date},"`.length;
    messageEnds[row] = messages[row]! + message.length;
    escaped[row] = Number(message.includes('\\'));
    dates[row] = Number(date);
    written[row] = Number(time);
    if (!hash || Number.isNaN(dates[row]! + written[row]!)) return undefined;
    rows.set(hash, row);
  }
  before.forEach((parent, row) => (parents[row] = rows.get(parent) ?? -1));
  return before.length;
}
