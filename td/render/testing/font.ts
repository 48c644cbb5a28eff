const numbers = (bytes: 1 | 2 | 4, ...values: number[]): Buffer => {
  const buffer = Buffer.alloc(values.length * bytes);
  for (const [at, value] of values.entries()) buffer.writeUIntBE(value & (2 ** (8 * bytes) - 1), at * bytes, bytes);
  return buffer;
};
const words = (...values: number[]): Buffer => numbers(2, ...values);

/** A font in which the letters of the sample are blocks of this height; a line is 1000 high. */
export function blockFont(family: string, height: number): Buffer {
  const letters = [65, 97, 103];
  // The last segment of a character map always ends there.
  const ends = [...letters, 0xffff];
  const map = [ends, [0], ends, ends.map((end) => 1 - end), ends.map(() => 0)].flat();
  const texts = [family, 'Regular'].map((text) => Buffer.from(text, 'utf16le').swap16());
  const records = texts.map((text, at) => words(3, 1, 0x409, at + 1, text.length, at ? texts[0]!.length : 0));
  const corners = [words(0, 0, 600, 0), words(0, height, 0, -height)];
  const block = Buffer.concat([words(1, 0, 0, 600, height, 3, 0), numbers(1, 1, 1, 1, 1), ...corners]);
  const tables = {
    cmap: Buffer.concat([words(0, 1, 3, 1, 0, 12), words(4, 16 + map.length * 2 - 2, 0, 8, 8, 2, 0, ...map)]),
    glyf: block,
    head: words(1, 0, 0, 0, 0, 0, 0x5f0f, 0x3cf5, 0, 1000, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 600, height, 0, 8, 2, 1, 0),
    hhea: words(1, 0, 1000, 0, 0, 700, 0, 0, 600, 1, 0, 0, 0, 0, 0, 0, 0, 1),
    hmtx: words(700, 0, 0),
    loca: numbers(4, 0, 0, block.length),
    maxp: words(1, 0, 2, 4, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0),
    name: Buffer.concat([words(0, 2, 30), ...records, ...texts]),
  };
  let at = 12 + Object.keys(tables).length * 16;
  const heads: Buffer[] = [];
  const contents = Object.entries(tables).map(([name, table]) => {
    heads.push(Buffer.from(name), numbers(4, 0, at, table.length));
    at += Math.ceil(table.length / 4) * 4;
    return Buffer.concat([table, Buffer.alloc(-table.length & 3)]);
  });
  return Buffer.concat([words(1, 0, heads.length / 2, 0, 0, 0), ...heads, ...contents]);
}
