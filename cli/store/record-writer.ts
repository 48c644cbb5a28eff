/** Writes many small records of the wire schema into one buffer, with nothing made for any of them. */
export class RecordWriter {
  private bytes: Buffer;
  private at = 0;
  private start = 0;
  /** How many bytes the length of the last record took: the next one is like it. */
  private lengthSize = 1;

  /** Room that is not used costs nothing. */
  constructor(size: number) {
    this.bytes = Buffer.allocUnsafeSlow(size);
  }

  /** Begins a record as the value of a field. A tag is a field's number and wire type in one. */
  begin(tag: number): void {
    this.varint(tag);
    this.start = this.at;
    this.at += this.lengthSize;
  }

  end(): void {
    const from = this.start + this.lengthSize;
    const length = this.at - from;
    const size = sizeOf(length);
    if (size !== this.lengthSize) {
      this.makeRoom(size);
      this.bytes.copyWithin(this.start + size, from, this.at);
      this.lengthSize = size;
    }
    this.at = this.start;
    this.varint(length);
    this.at += length;
  }

  /** Times and places: what is below 1 is left out, as 0 is. */
  number(tag: number, value: number): void {
    if (value < 1) return;
    this.varint(tag);
    this.varint(Math.min(Math.floor(value), Number.MAX_SAFE_INTEGER));
  }

  text(tag: number, value: string): void {
    const length = Buffer.byteLength(value);
    if (!length) return;
    this.varint(tag);
    this.varint(length);
    this.makeRoom(length);
    this.at += this.bytes.write(value, this.at);
  }

  /** Writes a text that stands in these bytes. */
  copy(tag: number, source: Buffer, start: number, end: number): void {
    if (start === end) return;
    this.varint(tag);
    this.varint(end - start);
    this.makeRoom(end - start);
    source.copy(this.bytes, this.at, start, end);
    this.at += end - start;
  }

  finish(): Buffer {
    return this.bytes.subarray(0, this.at);
  }

  private varint(value: number): void {
    this.makeRoom(10);
    let rest = value;
    for (; rest > 127; rest = Math.floor(rest / 128)) this.bytes[this.at++] = (rest % 128) | 128;
    this.bytes[this.at++] = rest;
  }

  private makeRoom(size: number): void {
    if (this.at + size <= this.bytes.length) return;
    const larger = Buffer.allocUnsafeSlow((this.at + size) * 2);
    this.bytes.copy(larger, 0, 0, this.at);
    this.bytes = larger;
  }
}

const sizeOf = (length: number): number => (length < 128 ? 1 : 1 + sizeOf(length >>> 7));
