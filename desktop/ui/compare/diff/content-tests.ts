// What decides whether a side of a comparison shows as text, as a picture or as a word of explanation.

/** A side larger than this is not shown as text. */
export const MAX_TEXT_DIFF_BYTES = 2 ** 20;
/** A side larger than this is not shown as a picture. */
export const MAX_IMAGE_PREVIEW_BYTES = 25 * 2 ** 20;

/** As much of a file is looked at to tell a text from anything else. */
export const SCANNED_BYTES = 8192;

/** Whether a file shows at its beginning that it is no text. */
export const hasNulByte = (bytes: Uint8Array): boolean => bytes.subarray(0, SCANNED_BYTES).includes(0);

/** The server's word for a file, without the modifiers behind it. */
const baseOf = (type: string): string => type.split('+', 1)[0]!.toLowerCase();

const textTypes = ['text', 'unicode', 'utf8', 'utf16'];
export const isTextFileType = (type: string): boolean => textTypes.includes(baseOf(type));
export const isStreamFileType = (type: string): boolean => baseOf(type) === 'stream';

const imageMimeTypes: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  ico: 'image/x-icon',
  avif: 'image/avif',
};

/** What kind of picture a path names, as far as the window can draw it beside another. */
export function imageMimeType(path: string): string | null {
  const extension = path.slice(path.lastIndexOf('.') + 1).toLowerCase();
  return path.includes('.') && Object.hasOwn(imageMimeTypes, extension) ? imageMimeTypes[extension]! : null;
}

export const toLfLineEndings = (text: string): string => text.replaceAll('\r\n', '\n');

/** What a mark at the beginning says of a text that isn't UTF-8. */
function markedEncoding([first, second]: Uint8Array): string | undefined {
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  return first === 0xfe && second === 0xff ? 'utf-16be' : undefined;
}

const utf8 = new TextDecoder('utf-8', { fatal: true });
const windows1252 = new TextDecoder('windows-1252');

function readUtf8(bytes: Uint8Array): string | undefined {
  try {
    return utf8.decode(bytes);
  } catch {
    return undefined;
  }
}

function* linesOf(bytes: Uint8Array): Generator<Uint8Array> {
  for (let from = 0, to = 0; from < bytes.length; from = to) {
    to = bytes.indexOf(10, from) + 1 || bytes.length;
    yield bytes.subarray(from, to);
  }
}

/**
 * Reads a text by the mark at its beginning; without one it is UTF-8. Lines that aren't come from older programs. With a
 * sign for "unreadable" in place of their letters, different texts would look alike.
 */
export function decodeText(bytes: Uint8Array): string {
  const encoding = markedEncoding(bytes);
  if (encoding) return new TextDecoder(encoding).decode(bytes);
  return readUtf8(bytes) ?? Array.from(linesOf(bytes), (line) => readUtf8(line) ?? windows1252.decode(line)).join('');
}

/** Marked texts have zeros between their letters. */
export const isBinary = (bytes: Uint8Array): boolean => hasNulByte(bytes) && !markedEncoding(bytes);
