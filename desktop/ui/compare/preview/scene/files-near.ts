import { DirListFlags, listDir, parentPath } from '../../../core/index.ts';

/** Where textures lie when they don't lie with the scene. */
const textureFolder = /(^|\/)(tex|map|mat|image|img)[^/]*$/i;
/** Nobody keeps more folders beside a scene that matter to it. */
const MOST_FOLDERS = 50;

const entriesOf = (folder: string) => listDir(folder, DirListFlags.DIRS | DirListFlags.FILES).catch(() => []);

/** The files beside a scene, in the folders there, and in folders for textures one level up. */
export async function filesNear(path: string): Promise<string[]> {
  const folder = parentPath(path);
  const [own, above] = await Promise.all([entriesOf(folder), entriesOf(parentPath(folder))]);
  const folders = [...own, ...above.filter(({ absPath }) => textureFolder.test(absPath) && absPath !== folder)]
    .filter(({ isDir }) => isDir)
    .slice(0, MOST_FOLDERS);
  const inside = await Promise.all(folders.map(({ absPath }) => entriesOf(absPath)));
  return [own, ...inside].flat().flatMap(({ isDir, absPath }) => (isDir ? [] : [absPath]));
}
