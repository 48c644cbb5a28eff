import { dirname } from 'node:path';
import { folded } from './paths.ts';

/** Says which paths lead to the same file. */
type Fold = (path: string) => string;

/** Finds files in a place where others need a folder, by these. The files are given by what their paths are folded to. */
function filesAbove(files: ReadonlyMap<string, string>): [path: string, above: string][] {
  const folders = new Map<string, string | undefined>();
  const inTheWay = (folder: string): string | undefined => {
    if (!folders.has(folder)) {
      const above = dirname(folder);
      folders.set(folder, files.get(folder) ?? (above === folder ? undefined : inTheWay(above)));
    }
    return folders.get(folder);
  };
  return [...files].flatMap(([key, path]): [string, string][] => {
    const above = inTheWay(dirname(key));
    return above === undefined ? [] : [[path, above]];
  });
}

/** A file, and another one that would lie below it, or below a link; nothing when there is no such pair. */
export const findNested = (paths: readonly string[], fold: Fold): [path: string, above: string] | undefined =>
  filesAbove(new Map(paths.map((path) => [fold(path), path])))[0];

/**
 * Finds files that no folder can hold together, with the other one of each: one is where the other one needs a folder, or
 * both names are one.
 */
export function findClashes(paths: Iterable<string>, fold: Fold = folded): Map<string, string> {
  const clashes = new Map<string, string>();
  const note = (one: string, other: string): void => void clashes.set(one, other).set(other, one);
  const files = new Map<string, string>();
  for (const path of paths) {
    const key = fold(path);
    const other = files.get(key);
    if (other === undefined) files.set(key, path);
    else if (other !== path) note(path, other);
  }
  for (const [path, above] of filesAbove(files)) note(path, above);
  return clashes;
}
