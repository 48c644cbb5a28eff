/** An item that has another path now. */
export type Moved = readonly [from: string, to: string];

/** Stands before a path that is left out of the tracked folder around it. */
export const except = ':!';
export const isException = (rule: string): boolean => rule.startsWith(except);
export const placeOf = (rule: string): string => (isException(rule) ? rule.slice(except.length) : rule);

const isInFolder = (path: string, folder: string): boolean => `${path}/`.startsWith(`${folder}/`);
const parentPath = (path: string): string => path.slice(0, path.lastIndexOf('/') + 1);

/** Whether something isn't tracked under its new path, though nobody has left out the folder where it is now. */
export function hasDroppedOut(rules: readonly string[], [from, to]: Moved): boolean {
  const ruleFor = (path: string): string | undefined =>
    rules.findLast((rule) => rule === '.' || isInFolder(path, placeOf(rule)));
  const [before, now] = [ruleFor(from), ruleFor(to)];
  return now === undefined ? before !== undefined && !isException(before) : now === except + to;
}

/**
 * What is tracked and left out by itself goes along with items that have another path now: the rules to add for them. The old
 * ones stay, for what versions have at the old paths counts as deleted now.
 */
export function movedRules(rules: readonly string[], moved: readonly Moved[]): string[] {
  // The list names a folder before what lies in it.
  const isLeftOut = (path: string): boolean =>
    isException(rules.findLast((rule) => isInFolder(path, placeOf(rule))) ?? '');
  return moved.flatMap(([from, to]) => {
    // Whoever puts something there doesn't want it in versions, or on a server.
    if (parentPath(from) !== parentPath(to) && isLeftOut(to)) return [];
    return rules
      .filter((rule) => isInFolder(placeOf(rule), from))
      .map((rule) => rule.slice(0, -placeOf(rule).length) + to + placeOf(rule).slice(from.length));
  });
}
