import type { ProtoSkippedFileResponse } from '../../schema/index.ts';
import { classifySkippedItems, type FileOp } from '../skipped/index.ts';

export const depotPathsOf = (files: readonly { getDepotfile(): string }[]): string[] =>
  files.map((file) => file.getDepotfile());

/** The files that were left alone, for calling programs. */
export const describeSkipped = (skipped: readonly ProtoSkippedFileResponse[]) =>
  skipped.map((file) => ({ path: file.getPath(), reason: `${file.getReason()}` }));

/** The same, with what can be done about each. */
export const describeRefused = (skipped: readonly ProtoSkippedFileResponse[], operation: FileOp) =>
  classifySkippedItems(skipped, operation).map(({ path, reason, resolvability }) => ({
    path,
    reason: `${reason}`,
    resolvability: `${resolvability}`,
  }));
