import { folded, folderOf } from './paths.ts';

/** Says which paths lead to the same file. */
type Fold = (path: string) => string;

/** Finds a folder that is one of these files as well; for each folder that has been looked at, the map says which one. */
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

/** A file in whose place others need a folder; nothing when there is none. */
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
  const known = new Map<string, string | undefined>();
  for (const [key, path] of files) {
    const above = fileAbove(folderOf(key), files, known);
    if (above !== undefined) note(path, files.get(above)!);
  }
  return clashes;
}
