import { readFile } from 'node:fs/promises';
import sharp from 'sharp';
import { shrink, type Picture } from './picture.ts';
import { traces } from './traces.ts';

/** Ids in the font's name table: the typographic family and style, else the basic ones. */
const family = [16, 1];
const style = [17, 2];

/** The full name of a font, by which the text renderer finds it. */
export function fontName(file: Buffer): string {
  const start = file.toString('latin1', 0, 4) === 'ttcf' ? file.readUInt32BE(12) : 0;
  const tables = Array.from({ length: file.readUInt16BE(start + 4) }, (_, table) => start + 12 + table * 16);
  const table = tables.find((at) => file.toString('latin1', at, at + 4) === 'name');
  if (!table) throw new Error('The font has no name.');
  const names = file.readUInt32BE(table + 8);
  const texts = names + file.readUInt16BE(names + 4);
  const found = new Map<number, string>();
  for (let at = names + 6; at < names + 6 + file.readUInt16BE(names + 2) * 12; at += 12) {
    const [platform, id, length] = [file.readUInt16BE(at), file.readUInt16BE(at + 6), file.readUInt16BE(at + 8)];
    const from = texts + file.readUInt16BE(at + 10);
    const bytes = Buffer.from(file.subarray(from, from + length));
    if (!found.has(id)) found.set(id, platform === 1 ? bytes.toString('latin1') : bytes.swap16().toString('utf16le'));
  }
  const first = (ids: number[]): string => (ids.map((id) => found.get(id)).find(Boolean) ?? '').replaceAll(',', '');
  return `${first(family)}, ${first(style)}`;
}

/** Shows a few letters on paper. */
export async function draw(path: string, edge: number): Promise<Picture> {
  const font = `${fontName(await readFile(path))} 72`;
  // The text renderer keeps fonts by their names: it would draw the next one of this name with these letters.
  traces.areLeft = true;
  const text = await sharp({ text: { text: 'Aag', fontfile: path, font, dpi: 200, rgba: true } })
    .resize({ width: Math.round(edge * 0.8), height: Math.round(edge * 0.5), fit: 'inside' })
    .png()
    .toBuffer();
  const paper = sharp({ create: { width: edge, height: edge, channels: 4, background: '#f4f3ef' } });
  return await shrink(
    sharp(
      await paper
        .composite([{ input: text }])
        .png()
        .toBuffer(),
    ),
    edge,
  );
}
