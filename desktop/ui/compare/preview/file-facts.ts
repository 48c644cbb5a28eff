import { checkAccess, formatBytes, readableTimeFormatter, statPath } from '../../core/index.ts';

/** What the disk knows of a file. */
export interface FileFacts {
  fileSize: number;
  modified: Date;
  readable: boolean;
  writable: boolean;
}

/** Null when the file can't be looked at. */
export async function readFileFacts(path: string): Promise<FileFacts | null> {
  try {
    const { size, mtimeMs } = await statPath(path);
    return { fileSize: size, modified: new Date(mtimeMs), ...checkAccess(path) };
  } catch {
    return null;
  }
}

/** A label and its value. A value that isn't known has no row. */
export type FactRow = [label: string, value: string | undefined];

const permissionsOf = ({ readable, writable }: FileFacts): string =>
  [readable && 'Read', writable && 'Write'].filter(Boolean).join(' / ') || 'None';

export const sizeRow = ({ fileSize }: FileFacts): FactRow => ['File Size', formatBytes(fileSize)];

/** What stands at the end of the facts of every file. */
export const lastRows = (facts: FileFacts): FactRow[] => [
  ['Modified', readableTimeFormatter.format(facts.modified)],
  ['Permissions', permissionsOf(facts)],
];
