import { isInFolder, parentPath } from '../../core/index.ts';

/** Stands before a path that is left out of the tracked folder around it. */
const except = ':!';
const placeOf = (rule: string): string => (rule.startsWith(except) ? rule.slice(except.length) : rule);

/**
 * What is tracked and left out by itself goes along with items that have another path now: the rules to add for them. The old
 * ones stay, for what versions have at the old paths counts as deleted now.
 */
export function movedRules(rules: readonly string[], moved: readonly [from: string, to: string][]): string[] {
  // The list names a folder before what lies in it.
  const isLeftOut = (path: string): boolean =>
    rules.findLast((rule) => isInFolder(path, placeOf(rule)))?.startsWith(except) ?? false;
  return moved.flatMap(([from, to]) => {
    // Whoever puts something there doesn't want it in versions, or on a server.
    if (parentPath(from) !== parentPath(to) && isLeftOut(to)) return [];
    return rules
      .filter((rule) => isInFolder(placeOf(rule), from))
      .map((rule) => rule.slice(0, -placeOf(rule).length) + to + placeOf(rule).slice(from.length));
  });
}
