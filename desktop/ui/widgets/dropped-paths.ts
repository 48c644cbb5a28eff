import { host, isFileDrag, tidyPath, relativePath, resolvePath } from '../core/index.ts';

/** Files that a window drags are hidden from the program's other windows, so they are noted where all can read. */
const DRAGGED_PATHS_KEY = 'filebrowser.dragged';

export function noteDraggedPaths(paths: readonly string[]): void {
  localStorage.setItem(DRAGGED_PATHS_KEY, JSON.stringify(paths));
}

/** The files of a drop, from another program or from a window of this one; none when something else was dropped. */
export async function extractDraggedPaths(event: DragEvent): Promise<string[]> {
  if (!event.dataTransfer || !isFileDrag(event)) return [];
  // Only the event itself still has them.
  const files = [...event.dataTransfer.files];
  if (!files.length) return JSON.parse(localStorage.getItem(DRAGGED_PATHS_KEY) ?? '[]') as string[];
  const paths = await Promise.all(files.map((file) => host().pathOfFile(file)));
  return [...new Set(paths.filter(Boolean).map(tidyPath))];
}

/** Those paths that lie in a workspace, as seen from its root. The root itself is none of them. */
export function pathsInWorkspace(workdir: string, paths: readonly string[]): string[] {
  return paths
    .map((path) => relativePath(workdir, tidyPath(path)))
    .filter((path) => path !== '' && path.split('/')[0] !== '..' && resolvePath(path) !== path);
}
