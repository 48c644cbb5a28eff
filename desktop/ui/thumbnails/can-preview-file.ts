import { extensionOf, isTextFile, statPath, ViewerMode, viewerModeOf } from '../core/index.ts';

/** What shows a file. Nothing shows a pipe, whatever its name says: who reads it waits for ever. */
export async function viewerOf(path: string, extension: string): Promise<ViewerMode> {
  const status = await statPath(path).catch(() => undefined);
  if (status && !status.isFile) return ViewerMode.NONE;
  const viewer = viewerModeOf(extension);
  if (viewer !== ViewerMode.NONE) return viewer;
  return (await isTextFile(path)) ? ViewerMode.TEXT_VIEWER : ViewerMode.NONE;
}

/** Whether the preview can show a file. Old versions keep their contents elsewhere than under the path. */
export async function canPreviewFile(path: string, objectPath = path): Promise<boolean> {
  const extension = extensionOf(path);
  return extension !== 'exe' && (await viewerOf(objectPath, extension)) !== ViewerMode.NONE;
}
