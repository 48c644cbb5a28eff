import { folded, folderOf } from './paths.ts';

/** Gives all spellings of a path that lead to the same file the same text. */
type Fold = (path: string) => string;

/** The file, if any, that stands where this folder or one above it should be. `known` caches the answers. */
function fileAbove(
  folder: string,
  files: { has(path: string): boolean },
  known: Map<string, string | undefined>,
): string | undefined {
  let found = known.get(folder);
  if (found === undefined && folder && !known.has(folder)) {
    found = files.has(folder) ? folder : fileAbove(folderOf(folder), files, known);
    known.set(folder, found);
  }
  return found;
}

/** A path that is a file and also the folder of another file, if there is one. */
export function findNested(paths: readonly string[], fold: Fold): string | undefined {
  const files = new Set(paths.map(fold));
  const known = new Map<string, string | undefined>();
  for (const path of files) {
    const above = fileAbove(folderOf(path), files, known);
    if (above !== undefined) return paths.find((each) => fold(each) === above);
  }
  return undefined;
}

/**
 * Maps each path that can't exist beside another to that other: one is the other's folder, or `fold` makes them equal.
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
  const known = new Map<string, string | undefined>();
  for (const [key, path] of files) {
    const above = fileAbove(folderOf(key), files, known);
    if (above !== undefined) note(path, files.get(above)!);
  }
  return clashes;
}
