import { Reader, type RecordType } from './wire.ts';

/** A few milliseconds' work. */
const PART_BYTES = 256 * 1024;

interface LargeRecord<T> {
  type: RecordType<T>;
  record: T;
  start: number;
  end: number;
}

/** Leaves large records for later, so that no single step of the work is long. */
class PatientReader extends Reader {
  readonly large: LargeRecord<unknown>[] = [];

  override record<T>(type: RecordType<T>): T {
    const end = this.end();
    if (end - this.pos <= PART_BYTES) return type.read(this, end);
    const record = new type();
    this.large.push({ type, record, start: this.pos, end });
    this.pos = end;
    return record;
  }
}

/** Reads a message as `deserializeBinary` does, in as many steps as its size asks for. */
export function* readInParts<T>(type: RecordType<T>, bytes: Uint8Array): Generator<void, T> {
  const reader = new PatientReader(bytes);
  const whole = new type();
  reader.large.push({ type, record: whole, start: 0, end: bytes.length });
  // Each may hold further ones, which join the end of the list.
  for (const { type: part, record, start, end } of reader.large) {
    reader.pos = start;
    while (reader.pos < end) {
      part.read(reader, Math.min(reader.pos + PART_BYTES, end), record);
      yield;
    }
  }
  return whole;
}
