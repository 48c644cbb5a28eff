import {
  isStatusDeleted,
  isStatusDir,
  isStatusExcluded,
  isStatusIgnored,
  isStatusModified,
  isStatusNew,
  type SlicedWork,
  sortedInSlices,
} from '../../backend/index.ts';
import type { ProtoStatusItem } from '../../schema/index.ts';

/** A file that the next version would bring up to date. */
export interface NextVersionFile {
  /** From the workspace's root. */
  path: string;
  status: 'Added' | 'Modified' | 'Deleted';
}

function statusOf(item: ProtoStatusItem): NextVersionFile['status'] | undefined {
  if (isStatusExcluded(item) || isStatusIgnored(item) || isStatusDir(item)) return undefined;
  if (isStatusNew(item)) return 'Added';
  if (isStatusModified(item)) return 'Modified';
  return isStatusDeleted(item) ? 'Deleted' : undefined;
}

const { compare } = new Intl.Collator();

/** The changed files of a workspace, in the order of their paths. */
export function* listChangedFiles(
  statusItems: ReadonlyMap<string, ProtoStatusItem>,
): SlicedWork<readonly NextVersionFile[]> {
  const files: NextVersionFile[] = [];
  let seen = 0;
  for (const [path, item] of statusItems) {
    const status = statusOf(item);
    if (status) files.push({ path, status });
    if (++seen % 1000 === 0) yield;
  }
  return yield* sortedInSlices(files, (a, b) => compare(a.path, b.path));
}
