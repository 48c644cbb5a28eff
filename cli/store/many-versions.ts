import { loadNative } from './native.ts';

/** A field that each of many records has: a number, or the text between two places. What is below 1 or empty is left out. */
export type Field = { tag: number; numbers: Float64Array } | { tag: number; texts: Buffer; places: Int32Array };

/** Written in C, where each of many versions costs next to nothing. */
interface ManyVersions {
  /** Fills columns with what rows say that have nothing unusual. Returns their number; -1 for others. */
  findRows(bytes: Buffer, ...columns: (Int32Array | Float64Array | Uint8Array)[]): number;
  /** Takes a tag, values and texts of each field. */
  writeRecords(tag: number, count: number, ...fields: unknown[]): Buffer;
}

export const manyVersions = (): ManyVersions | undefined => loadNative<ManyVersions>('many-versions');

/** Writes so many records of the wire schema, each as a value of the same field. A tag is a field's number and wire type in one. */
export function writeRecords(tag: number, count: number, fields: readonly Field[]): Buffer {
  const { writeRecords: write } = manyVersions() ?? {};
  if (write)
    return write(
      tag,
      count,
      ...fields.flatMap((field): unknown[] =>
        'numbers' in field ? [field.tag, field.numbers, undefined] : [field.tag, field.places, field.texts],
      ),
    );
  const parts: Buffer[] = [];
  for (let i = 0; i < count; i++) {
    const record = Buffer.concat(fields.flatMap((field) => partsOf(field, i)));
    parts.push(varint(tag), varint(record.length), record);
  }
  return Buffer.concat(parts);
}

function partsOf(field: Field, i: number): Buffer[] {
  const tag = varint(field.tag);
  if ('numbers' in field) return field.numbers[i]! < 1 ? [] : [tag, varint(field.numbers[i]!)];
  const text = field.texts.subarray(field.places[2 * i], field.places[2 * i + 1]);
  return text.length ? [tag, varint(text.length), text] : [];
}

function varint(value: number): Buffer {
  const bytes: number[] = [];
  let rest = Math.min(Math.floor(value), Number.MAX_SAFE_INTEGER);
  for (; rest > 127; rest = Math.floor(rest / 128)) bytes.push((rest % 128) | 128);
  return Buffer.from([...bytes, rest]);
}
