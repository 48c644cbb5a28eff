import { loadFile } from '../../../core/index.ts';
import { type FactRow, type FileFacts, lastRows, readFileFacts, sizeRow } from '../file-facts.ts';

/** Larger files open without being counted through. */
const MAX_COUNTED_BYTES = 5 * 2 ** 20;

const languages: Readonly<Record<string, string>> = {
  ts: 'TypeScript',
  tsx: 'TypeScript (JSX)',
  js: 'JavaScript',
  jsx: 'JavaScript (JSX)',
  json: 'JSON',
  html: 'HTML',
  css: 'CSS',
  scss: 'SCSS',
  less: 'Less',
  md: 'Markdown',
  txt: 'Plain Text',
  py: 'Python',
  go: 'Go',
  rs: 'Rust',
  cpp: 'C++',
  cc: 'C++',
  cxx: 'C++',
  c: 'C',
  h: 'C/C++ Header',
  cs: 'C#',
  java: 'Java',
  rb: 'Ruby',
  php: 'PHP',
  swift: 'Swift',
  kt: 'Kotlin',
  sh: 'Shell',
  bash: 'Shell',
  zsh: 'Shell',
  yaml: 'YAML',
  yml: 'YAML',
  toml: 'TOML',
  xml: 'XML',
  svg: 'SVG',
  sql: 'SQL',
  graphql: 'GraphQL',
  proto: 'Protobuf',
  ini: 'INI',
  cfg: 'Config',
  conf: 'Config',
  env: 'Env',
  csv: 'CSV',
  tsv: 'TSV',
  log: 'Log',
};

/** What people call the language of a text. */
export const languageName = (extension: string): string =>
  Object.hasOwn(languages, extension) ? languages[extension]! : extension.toUpperCase();

export interface TextCounts {
  lineCount: number;
  wordCount: number;
  charCount: number;
}

export function countText(text: string): TextCounts {
  let lineCount = 1;
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) lineCount++;
  return { lineCount, wordCount: text.match(/\S+/g)?.length ?? 0, charCount: text.length };
}

export interface TextInfo extends FileFacts, Partial<TextCounts> {
  language: string;
  tooLargeToCount: boolean;
}

/** Old versions keep contents elsewhere, and those are counted; what the disk says is that of the file of today. */
export async function loadTextInfo(path: string, extension: string, content = path): Promise<TextInfo | null> {
  const [facts, shown] = await Promise.all([path, content].map(readFileFacts));
  if (!facts) return null;
  const tooLargeToCount = !!shown && shown.fileSize > MAX_COUNTED_BYTES;
  const counts = tooLargeToCount
    ? undefined
    : await loadFile(content).then(
        (bytes) => countText(new TextDecoder().decode(bytes)),
        () => undefined,
      );
  return { ...facts, ...counts, language: languageName(extension), tooLargeToCount };
}

export const textFactRows = (info: TextInfo): FactRow[] => [
  ['Type', info.language],
  sizeRow(info),
  ['Lines', info.lineCount?.toLocaleString()],
  ['Words', info.wordCount?.toLocaleString()],
  ['Characters', info.charCount?.toLocaleString()],
  ...lastRows(info),
];
