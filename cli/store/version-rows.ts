import type { RecordWriter } from './record-writer.ts';
import type { Marks } from './timeline.ts';

export const hashLength = 64;
/** A row without message, parent and tree takes at least so much. */
const shortestRow = 80;
// Plain numbers, which end up in the loops themselves.
const quote = 0x22;
const comma = 0x2c;
const point = 0x2e;
const backslash = 0x5c;
const bracket = 0x5d;
const newline = 0x0a;

/**
 * What the store says of its versions, a row for each: ["hash","parent",date,"message","tree",written,taken]. All of it
 * stays as it is until somebody asks, since a record for each of some thousand versions costs many times as much.
 */
export class VersionRows {
  readonly bytes: Buffer;
  readonly count: number;
  private readonly onDamage: () => never;
  /** Where each row begins in the bytes, and where its message does and ends. */
  private readonly starts: Int32Array;
  private readonly messages: Int32Array;
  private readonly messageEnds: Int32Array;
  private readonly dates: Float64Array;
  /** The rows by their hashes, counted from 1. */
  private readonly slots: Int32Array;

  constructor(bytes: Buffer, onDamage: () => never) {
    this.bytes = bytes;
    this.onDamage = onDamage;
    const most = Math.ceil(bytes.length / shortestRow);
    this.starts = new Int32Array(most);
    this.messages = new Int32Array(most);
    this.messageEnds = new Int32Array(most);
    this.dates = new Float64Array(most);
    this.count = this.findRows() ?? onDamage();
    this.slots = new Int32Array(2 ** Math.ceil(Math.log2(this.count * 2 + 1)));
    for (let row = 0; row < this.count; row++) this.slots[this.slotOf(bytes, this.hashAt(row))] = row + 1;
  }

  /** Returns their number; nothing when they are damaged. */
  private findRows(): number | undefined {
    const { bytes, starts, messages, messageEnds, dates } = this;
    // What a disk leaves where it had no time to write.
    if (bytes.includes(0)) return undefined;
    let row = 0;
    for (let at = 0; at < bytes.length; row++) {
      starts[row] = at;
      const parent = at + hashLength + 5;
      if (!isHashAt(bytes, at + 2)) return undefined;
      at = endOfHash(bytes, parent);
      if (bytes[at] !== quote) return undefined;
      dates[row] = numberAt(bytes, at + 2);
      if (Number.isNaN(dates[row])) return undefined;
      for (at += 2; bytes[at] !== comma; at++) if (!(bytes[at]! > newline)) return undefined;
      messages[row] = at += 2;
      for (; bytes[at] !== quote; at++) {
        if (bytes[at] === backslash) at++;
        if (!(bytes[at]! > newline)) return undefined;
      }
      messageEnds[row] = at;
      at = endOfHash(bytes, at + 3);
      if (bytes[at] !== quote) return undefined;
      while (at < bytes.length && bytes[at] !== newline) at++;
      at++;
    }
    return row;
  }

  /** The row of a version. */
  get(hash: string): number | undefined {
    return hash.length === hashLength ? this.rowOf(Buffer.from(hash, 'latin1'), 0) : undefined;
  }

  /** The row of the version before it. */
  before(row: number): number | undefined {
    return this.rowOf(this.bytes, this.parentAt(row));
  }

  dateOf(row: number): number {
    return this.dates[row]!;
  }

  noVersions(): Marks<number> {
    const marks = new Uint8Array(this.count);
    return { has: (row) => marks[row] === 1, add: (row) => (marks[row] = 1) };
  }

  hashOf(row: number): string {
    return this.bytes.toString('latin1', this.hashAt(row), this.hashAt(row) + hashLength);
  }

  private hashAt(row: number): number {
    return this.starts[row]! + 2;
  }

  private parentAt(row: number): number {
    return this.starts[row]! + hashLength + 5;
  }

  /** Where the hashes of some versions stand in the bytes. */
  hashPlaces(rows: readonly number[]): Int32Array {
    const places = new Int32Array(rows.length);
    rows.forEach((row, i) => (places[i] = this.hashAt(row)));
    return places;
  }

  writeHash(writer: RecordWriter, tag: number, row: number): void {
    writer.copy(tag, this.bytes, this.hashAt(row), this.hashAt(row) + hashLength);
  }

  /** Writes the hash of the version before, whether that one is there or not. */
  writeParent(writer: RecordWriter, tag: number, row: number): void {
    const start = this.parentAt(row);
    writer.copy(tag, this.bytes, start, endOfHash(this.bytes, start));
  }

  writeMessage(writer: RecordWriter, tag: number, row: number): void {
    const start = this.messages[row]!;
    const end = this.messageEnds[row]!;
    for (let at = start; at < end; at++)
      if (this.bytes[at] === backslash) return writer.text(tag, this.textAt(start, end));
    writer.copy(tag, this.bytes, start, end);
  }

  private textAt(start: number, end: number): string {
    try {
      return JSON.parse(this.bytes.toString('utf8', start - 1, end + 1)) as string;
    } catch {
      return this.onDamage();
    }
  }

  /** The time of the version's own file when it held this message; 0 when nobody knows. */
  writtenOf(row: number): number {
    const end = endOfHash(this.bytes, this.messageEnds[row]! + 3);
    return this.bytes[end + 1] === comma ? numberAt(this.bytes, end + 2) : 0;
  }

  private rowOf(name: Buffer, at: number): number | undefined {
    const row = this.slots[this.slotOf(name, at)]!;
    return row ? row - 1 : undefined;
  }

  /** Where the row of a hash is noted, or will be. Hashes are random: a few digits tell most of them apart. */
  private slotOf(name: Buffer, at: number): number {
    let slot = 0;
    for (let i = at; i < at + 8; i++) slot = (slot * 31 + name[i]!) | 0;
    for (; ; slot++) {
      slot &= this.slots.length - 1;
      const row = this.slots[slot]!;
      if (!row || isSame(this.bytes, this.hashAt(row - 1), name, at)) return slot;
    }
  }
}

function isSame(one: Buffer, start: number, other: Buffer, at: number): boolean {
  for (let i = 0; i < hashLength; i++) if (one[start + i] !== other[at + i]) return false;
  return true;
}

function isHashAt(bytes: Buffer, start: number): boolean {
  for (let at = start; at < start + hashLength; at++) {
    const digit = bytes[at]!;
    if (!((digit >= 0x30 && digit <= 0x39) || (digit >= 0x61 && digit <= 0x66))) return false;
  }
  return true;
}

/** Some versions have none. */
const endOfHash = (bytes: Buffer, start: number): number => (bytes[start] === quote ? start : start + hashLength);

const isDigit = (character: number): boolean => character >= 0x30 && character <= 0x39;

/** So many digits make a small number, for which nothing has to be made. */
const fewDigits = 8;

function endOfDigits(bytes: Buffer, start: number): number {
  let at = start;
  while (isDigit(bytes[at]!)) at++;
  return at;
}

function smallNumber(bytes: Buffer, start: number, end: number): number {
  let value = 0;
  for (let at = start; at < end; at++) value = value * 10 + bytes[at]! - 0x30;
  return value;
}

/** The same as `Number` of the text, which takes much longer to make. */
function numberAt(bytes: Buffer, start: number): number {
  const wholeEnd = endOfDigits(bytes, start);
  const middle = Math.max(start, wholeEnd - fewDigits);
  const end = bytes[wholeEnd] === point ? endOfDigits(bytes, wholeEnd + 1) : wholeEnd;
  const isPlain = bytes[end] === comma || bytes[end] === bracket;
  if (!isPlain || middle - start > fewDigits - 1 || end - wholeEnd > fewDigits + 1)
    return Number(/^[^,\]]*/.exec(bytes.toString('latin1', start, start + 30)));
  const whole = smallNumber(bytes, start, middle) * 10 ** fewDigits + smallNumber(bytes, middle, wholeEnd);
  return end === wholeEnd ? whole : whole + smallNumber(bytes, wholeEnd + 1, end) / powers[end - wholeEnd - 1]!;
}

const powers = Array.from({ length: fewDigits + 1 }, (_, i) => 10 ** i);
