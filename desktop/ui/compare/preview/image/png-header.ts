/** What the head of a PNG file says of its picture. */
export interface PngFacts {
  width: number;
  height: number;
  bitDepth: number;
  colorType: string;
  hasAlpha: boolean;
  interlaced: boolean;
  dpiX?: number;
  dpiY?: number;
  gamma?: number;
}

export interface TextEntry {
  keyword: string;
  text: string;
}

const SIGNATURE = [137, 80, 78, 71, 13, 10, 26, 10];
const METRES_PER_INCH = 0.0254;
const PER_METRE = 1;

const colorTypes: Readonly<Record<number, string>> = {
  0: 'Grayscale',
  2: 'RGB',
  3: 'Indexed (Palette)',
  4: 'Grayscale + Alpha',
  6: 'RGBA',
};

const latin1 = new TextDecoder('latin1');
const utf8 = new TextDecoder();

/** Splits at the next zero byte; without one there is nothing behind. */
function cut(data: Uint8Array): [before: Uint8Array, after: Uint8Array] {
  const at = data.indexOf(0);
  return at < 0 ? [data, new Uint8Array()] : [data.subarray(0, at), data.subarray(at + 1)];
}

/** Behind the keyword come a mark for packed text, the way of packing, a language and the keyword in that language. */
function readInternationalText(data: Uint8Array): TextEntry {
  const [keyword, rest] = cut(data);
  const [, translated] = cut(rest.subarray(2));
  const [, text] = cut(translated);
  return { keyword: utf8.decode(keyword), text: rest[0] ? '(compressed)' : utf8.decode(text) };
}

/** Reads the beginning of a PNG file; throws when it ends too early. Other files say nothing. */
export function readPngHeader(bytes: Uint8Array): { facts?: PngFacts; textEntries: TextEntry[] } {
  let facts: PngFacts | undefined;
  const more: Partial<PngFacts> = {};
  const textEntries: TextEntry[] = [];
  if (!SIGNATURE.every((byte, place) => bytes[place] === byte)) return { textEntries };

  const all = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  for (let at = SIGNATURE.length, length = 0; at + 12 <= bytes.length; at += 12 + length) {
    length = all.getUint32(at);
    const type = latin1.decode(bytes.subarray(at + 4, at + 8));
    const data = bytes.subarray(at + 8, at + 8 + length);
    const view = new DataView(data.buffer, data.byteOffset, data.length);
    if (type === 'IEND') break;
    if (type === 'IHDR') {
      const color = view.getUint8(9);
      facts = {
        width: view.getUint32(0),
        height: view.getUint32(4),
        bitDepth: view.getUint8(8),
        colorType: colorTypes[color] ?? `Unknown (${color})`,
        hasAlpha: color === 4 || color === 6,
        interlaced: view.getUint8(12) === 1,
      };
    }
    if (type === 'pHYs' && data[8] === PER_METRE) {
      more.dpiX = Math.round(view.getUint32(0) * METRES_PER_INCH);
      more.dpiY = Math.round(view.getUint32(4) * METRES_PER_INCH);
    }
    if (type === 'gAMA' && view.getUint32(0)) more.gamma = Number((100_000 / view.getUint32(0)).toFixed(2));
    if (type === 'tEXt' && data.includes(0)) {
      const [keyword, text] = cut(data);
      textEntries.push({ keyword: latin1.decode(keyword), text: latin1.decode(text) });
    }
    if (type === 'iTXt' && data.includes(0)) textEntries.push(readInternationalText(data));
  }
  return { ...(facts && { facts: { ...facts, ...more } }), textEntries };
}
