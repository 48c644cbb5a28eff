import { isStatusChanged, isStatusDir } from '../../backend/index.ts';
import { basename, extensionOf, previewTypeOf } from '../../core/index.ts';
import type { ProtoStatusItem } from '../../schema/index.ts';
import type { BrowserItem } from '../../widgets/index.ts';
import { compareByName } from './item-filters.ts';
import { isStatusShown } from './status-badges.ts';

/** The changed files of a whole workspace. */
export function changedFilesOf(statusItems: ReadonlyMap<string, ProtoStatusItem>): string[] {
  const paths: string[] = [];
  for (const [relpath, entry] of statusItems)
    if (isStatusChanged(entry) && isStatusShown(entry) && !isStatusDir(entry)) paths.push(relpath);
  return paths;
}

/** Files from anywhere in a workspace in one list, named by their places in it. */
export function buildWorkspaceContextView(relpaths: Iterable<string>, workspacePath: string): BrowserItem[] {
  const items: BrowserItem[] = [];
  // There can be a hundred thousand of them, so each path is only put together.
  const root = workspacePath.endsWith('/') ? workspacePath : `${workspacePath}/`;
  for (const relpath of relpaths) {
    const abspath = root + relpath;
    const ext = extensionOf(relpath);
    items.push({
      displayName: relpath,
      previewType: previewTypeOf(ext),
      renderClass: 'ovk-item-default',
      stats: {
        isDir: false,
        isPackage: false,
        basename: basename(relpath),
        ext,
        abspath,
        relpath,
        objectpath: abspath,
      },
      hasDiskData: true,
    });
  }
  return items.sort(compareByName);
}
