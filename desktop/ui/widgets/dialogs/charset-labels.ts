/** The character sets that an XQ server accepts, by the name it knows them under. */
export const CHARSET_LABELS: Readonly<Record<string, string>> = {
  cp1250: 'Central European (CP1250)',
  cp852: 'Central European (CP852)',
  cp936: 'Chinese (CP936 GBK)',
  cp950: 'Chinese (CP950 Big5)',
  'iso8859-5': 'Cyrillic (ISO 8859-5)',
  'koi8-r': 'Cyrillic (KOI8-R)',
  cp1251: 'Cyrillic (Windows-1251)',
  cp1253: 'Greek (CP1253)',
  'iso8859-7': 'Greek (ISO 8859-7)',
  eucjp: 'Japanese (EUC-JP)',
  shiftjis: 'Japanese (Shift-JIS)',
  cp949: 'Korean (CP949)',
  'iso8859-2': 'Latin-2 (Central European)',
  'utf16be-bom': 'Unicode (UTF-16, Big-Endian, BOM)',
  utf16be: 'Unicode (UTF-16, Big-Endian)',
  'utf16le-bom': 'Unicode (UTF-16, Little-Endian, BOM)',
  utf16le: 'Unicode (UTF-16, Little-Endian)',
  'utf16-nobom': 'Unicode (UTF-16, no BOM)',
  utf16: 'Unicode (UTF-16, platform default)',
  'utf32be-bom': 'Unicode (UTF-32, Big-Endian, BOM)',
  utf32be: 'Unicode (UTF-32, Big-Endian)',
  'utf32le-bom': 'Unicode (UTF-32, Little-Endian, BOM)',
  utf32le: 'Unicode (UTF-32, Little-Endian)',
  'utf32-nobom': 'Unicode (UTF-32, no BOM)',
  utf32: 'Unicode (UTF-32, platform default)',
  'utf8-bom': 'Unicode (UTF-8, BOM)',
  utf8: 'Unicode (UTF-8)',
  cp850: 'Western European (CP850)',
  cp858: 'Western European (CP858)',
  'iso8859-1': 'Western European (ISO 8859-1)',
  'iso8859-15': 'Western European (ISO 8859-15)',
  macosroman: 'Western European (Mac OS Roman)',
  winansi: 'Western European (Windows-1252)',
};

/** Every key in the order of the list. */
export const charsetKeys: readonly string[] = Object.keys(CHARSET_LABELS).sort();

/** The key for a key or a label; "utf8" for anything else. */
export function normalizeCharset(value: string | undefined): string {
  if (value && Object.hasOwn(CHARSET_LABELS, value)) return value;
  return charsetKeys.find((key) => CHARSET_LABELS[key] === value) ?? 'utf8';
}
