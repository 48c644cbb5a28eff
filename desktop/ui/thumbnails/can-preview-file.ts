import { extensionOf, isTextFile, ViewerMode, viewerModeOf } from '../core/index.ts';

/** Whether the preview can show a file. Old versions keep their contents elsewhere than under the path. */
export async function canPreviewFile(path: string, objectPath = path): Promise<boolean> {
  const extension = extensionOf(path);
  if (extension === 'exe') return false;
  return viewerModeOf(extension) !== ViewerMode.NONE || (await isTextFile(objectPath));
}
