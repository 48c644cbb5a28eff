import { isStatusChanged, isStatusDir } from '../../backend/index.ts';
import { basename, extensionOf, previewTypeOf } from '../../core/index.ts';
import type { ProtoStatusItem } from '../../schema/index.ts';
import type { BrowserItem } from '../../widgets/index.ts';
import { compareByName } from './item-filters.ts';
import { isStatusShown } from './status-badges.ts';

/** Every changed file of a workspace in one list, named by its place in it. */
export function buildWorkspaceContextView(
  statusItems: ReadonlyMap<string, ProtoStatusItem>,
  workspacePath: string,
): BrowserItem[] {
  const items: BrowserItem[] = [];
  // A workspace can have a hundred thousand changes, so each path is only put together.
  const root = workspacePath.endsWith('/') ? workspacePath : `${workspacePath}/`;
  for (const [relpath, entry] of statusItems) {
    if (!isStatusChanged(entry) || !isStatusShown(entry) || isStatusDir(entry)) continue;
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
