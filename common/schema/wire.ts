import { BinaryReader, BinaryWriter, type WireType } from '@bufbuild/protobuf/wire';

/** What scripts see of a record: every field under its name, lists and maps under names of their own. */
export type ObjectForm = { [key: string]: unknown };

export interface RecordType<T> {
  new (): T;
  /** Reads fields up to this place, a field that crosses it included, into a new record or into one that is given. */
  read(reader: Reader, end: number, record?: T): T;
}

interface WritableRecord {
  write(writer: Writer): void;
}

const lengthDelimited = 2;
/** The bytes of a text that are still turned into characters one by one. */
const longestPlain = 500;

/** What was read from these bytes. */
interface Found<T> {
  value: T;
  start: number;
  length: number;
}

/**
 * Reads a record's fields. 64-bit fields are plain numbers, exact up to 2^53 and the nearest number beyond;
 * reading one never fails for its size.
 */
export class Reader extends BinaryReader {
  private readonly source: Uint8Array;
  /** The last long text and the last record that others may share, and where they stand. */
  private path: Found<string> = { value: '', start: 0, length: 0 };
  private shared: Found<unknown> = { value: undefined, start: 0, length: -1 };
  /** A list for each length of text: one for each text would take more memory than all that is read. */
  private readonly codes: number[][] = [];

  constructor(source: Uint8Array) {
    super(source);
    this.source = source;
  }

  /**
   * Most texts of a large reply are letters, names and paths in plain characters. The system's decoder is slow to start
   * for each, and what it makes takes twice the memory.
   */
  override string(): string {
    const start = this.pos;
    const end = this.end();
    const length = end - this.pos;
    // Maps are keyed by paths that stand in their records again: both are one text.
    if (length > 12 && this.repeats(this.path, length)) {
      this.pos = end;
      return this.path.value;
    }
    const codes = length <= longestPlain && this.plainCodes(length);
    if (!codes) {
      this.pos = start;
      return super.string();
    }
    const text = String.fromCharCode.apply(null, codes);
    if (length > 12) this.path = { value: text, start: this.pos, length };
    this.pos = end;
    return text;
  }

  /** Whether the same bytes come again. */
  private repeats({ start, length }: Found<unknown>, nextLength: number): boolean {
    if (length !== nextLength) return false;
    // The ends of paths differ more than their beginnings.
    for (let i = length - 1; i >= 0; i--) if (this.source[start + i] !== this.source[this.pos + i]) return false;
    return true;
  }

  /** The next bytes, if each is a character of its own. The list is good until the next text of that length. */
  private plainCodes(length: number): number[] | undefined {
    const codes = (this.codes[length] ??= Array.from({ length }, () => 0));
    for (let i = 0; i < length; i++) {
      const code = this.source[this.pos + i]!;
      if (code > 127) return undefined;
      codes[i] = code;
    }
    return codes;
  }

  int64Number(): number {
    return this.varint(true);
  }

  uint64Number(): number {
    return this.varint(false);
  }

  private varint(signed: boolean): number {
    let low = 0;
    let high = 0;
    for (let shift = 0; shift < 70; shift += 7) {
      if (this.pos >= this.len) throw new RangeError('premature EOF');
      const byte = this.source[this.pos++]!;
      const bits = byte & 127;
      if (shift < 28) low |= bits << shift;
      else if (shift === 28) {
        low |= bits << 28;
        high = bits >>> 4;
      } else high |= bits << (shift - 32);
      if (byte < 128) return (signed ? high : high >>> 0) * 2 ** 32 + (low >>> 0);
    }
    throw new Error('invalid varint');
  }

  /** Where the length-delimited field ends that begins here. */
  end(): number {
    const length = this.uint32();
    const end = this.pos + length;
    if (end > this.len) throw new RangeError('premature end of message');
    return end;
  }

  record<T>(type: RecordType<T>): T {
    return type.read(this, this.end());
  }

  /** A record that nobody changes: where equal ones follow each other, they are one. */
  sharedRecord<T>(type: RecordType<T>): T {
    const end = this.end();
    const [start, length] = [this.pos, end - this.pos];
    if (!this.repeats(this.shared, length)) this.shared = { value: type.read(this, end), start, length };
    this.pos = end;
    return this.shared.value as T;
  }

  /** One entry of a map, in which key and value may each be missing. */
  textEntry(map: Map<string, string>): void {
    let value = '';
    const key = this.entry(() => (value = this.string()));
    map.set(key, value);
  }

  recordEntry<T>(map: Map<string, T>, type: RecordType<T>): void {
    let value: T | undefined;
    const key = this.entry(() => (value = this.record(type)));
    map.set(key, value ?? new type());
  }

  private entry(readValue: () => void): string {
    const end = this.end();
    let key = '';
    while (this.pos < end) {
      const tag = this.uint32();
      if (tag === 8 + lengthDelimited) key = this.string();
      else if (tag === 16 + lengthDelimited) readValue();
      else this.skipField(tag);
    }
    return key;
  }

  skipField(tag: number): void {
    this.skip((tag & 7) as WireType, tag >>> 3);
  }
}

/** Writes a record's fields; a tag is a field's number and wire type in one. */
export class Writer extends BinaryWriter {
  int64Number(value: number): this {
    return value >= 0 && value < 2 ** 32 ? this.uint32(value) : this.int64(value);
  }

  uint64Number(value: number): this {
    return value < 2 ** 32 ? this.uint32(value) : this.uint64(value);
  }

  record(tag: number, value: WritableRecord): void {
    this.uint32(tag).fork();
    value.write(this);
    this.join();
  }

  textMap(tag: number, map: Map<string, string>): void {
    for (const [key, value] of inKeyOrder(map))
      this.uint32(tag).fork().uint32(10).string(key).uint32(18).string(value).join();
  }

  recordMap(tag: number, map: Map<string, WritableRecord>): void {
    for (const [key, value] of inKeyOrder(map)) {
      this.uint32(tag).fork().uint32(10).string(key);
      this.record(18, value);
      this.join();
    }
  }
}

/** The entries of a map in ascending order of their keys, whatever the order on the wire. */
export function inKeyOrder<V>(map: Map<string, V>): Map<string, V> {
  let last = '';
  for (const key of map.keys()) {
    if (key < last) return new Map([...map].sort((a, b) => (a[0] < b[0] ? -1 : 1)));
    last = key;
  }
  return map;
}
