import { readFileHead } from '../../../core/index.ts';
import { type FactRow, type FileFacts, lastRows, readFileFacts, sizeRow } from '../file-facts.ts';
import { type PngFacts, readPngHeader, type TextEntry } from './png-header.ts';

const PNG_HEAD_BYTES = 65_536;
const DDS_HEAD_BYTES = 20;

export interface ImageInfo extends FileFacts, Partial<PngFacts> {
  textEntries: TextEntry[];
}

type Head = Partial<PngFacts> & { textEntries: TextEntry[] };

/** Some pictures say at their beginning what a drawn picture no longer shows. */
const heads: Readonly<Record<string, (path: string) => Promise<Head>>> = {
  async png(path) {
    const { facts, textEntries } = readPngHeader(await readFileHead(path, PNG_HEAD_BYTES));
    return { ...facts, textEntries };
  },
  async dds(path) {
    const head = await readFileHead(path, DDS_HEAD_BYTES);
    const view = new DataView(head.buffer, head.byteOffset, head.length);
    return { width: view.getUint32(16, true), height: view.getUint32(12, true), textEntries: [] };
  },
};

/** Old versions keep contents elsewhere; what the disk says is that of the file of today. */
export async function loadImageInfo(path: string, extension: string, content = path): Promise<ImageInfo | null> {
  const facts = await readFileFacts(path);
  if (!facts) return null;
  const nothing: Head = { textEntries: [] };
  const head = Object.hasOwn(heads, extension) ? await heads[extension]!(content).catch(() => nothing) : nothing;
  return { ...facts, ...head };
}

const yesOrNo = (value: boolean | undefined): string | undefined =>
  value === undefined ? undefined : value ? 'Yes' : 'No';

export function imageFactRows(info: ImageInfo): FactRow[] {
  const { width, height, colorType, bitDepth, hasAlpha, dpiX, dpiY, gamma, interlaced } = info;
  return [
    ['Dimensions', width && height ? `${width} × ${height} px` : undefined],
    sizeRow(info),
    ['Color Mode', colorType],
    ['Bit Depth', bitDepth === undefined ? undefined : `${bitDepth}-bit`],
    ['Transparency', yesOrNo(hasAlpha)],
    ['DPI', dpiX === dpiY ? dpiX?.toString() : `${dpiX} × ${dpiY}`],
    ['Gamma', gamma?.toString()],
    ['Interlaced', yesOrNo(interlaced)],
    ...lastRows(info),
  ];
}
