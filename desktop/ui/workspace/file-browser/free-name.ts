import { joinPath, pathExists } from '../../core/index.ts';

/** The first of the names that nothing in the folder has. */
export async function firstFreeName(folder: string, names: Iterable<string>): Promise<string> {
  for (const name of names) if (!(await pathExists(joinPath(folder, name)))) return name;
  throw new Error(`There are no names left for a new item in ${folder}.`);
}

/** "untitled file", "untitled file 2" … */
export function* untitledNames(isDir: boolean): Generator<string> {
  const name = isDir ? 'untitled folder' : 'untitled file';
  yield name;
  for (let number = 2; ; number++) yield `${name} ${number}`;
}

/** "clipboard.png", "clipboard 0.png" … */
export function* pictureNames(): Generator<string> {
  yield 'clipboard.png';
  for (let number = 0; ; number++) yield `clipboard ${number}.png`;
}
