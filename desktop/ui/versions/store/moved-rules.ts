import type { ProtoStatusItem } from '../../../../common/schema/index.ts';
import { isStatusDir, isStatusExcluded, isStatusIgnored, isStatusNew } from '../../backend/index.ts';
import { isInFolder, parentPath } from '../../core/index.ts';

/** Stands before a path that is left out of the tracked folder around it. */
const except = ':!';
const isException = (rule: string): boolean => rule.startsWith(except);
const placeOf = (rule: string): string => (isException(rule) ? rule.slice(except.length) : rule);

/** Whether the current version has a file. With something left out, a scan lists unchanged ones too. */
const isSaved = (item: ProtoStatusItem | undefined): boolean =>
  !!item && ![isStatusDir, isStatusNew, isStatusExcluded, isStatusIgnored].some((isOther) => isOther(item));

/** What is left out at some places, or around them, where all else is tracked. */
export function leftOutAt(rules: readonly string[], places: readonly string[]): string[] {
  const isNear = (rule: string): boolean =>
    places.some((place) => isInFolder(`/${rule}`, `/${place}`) || isInFolder(`/${place}`, `/${rule}`));
  return rules.includes('.') ? rules.filter(isException).map(placeOf).filter(isNear) : [];
}

/** Whether something isn't tracked under its new path, though nobody has left out the folder where it is now. */
export function hasDroppedOut(rules: readonly string[], [from, to]: readonly [from: string, to: string]): boolean {
  const ruleFor = (path: string): string | undefined =>
    rules.findLast((rule) => rule === '.' || isInFolder(path, placeOf(rule)));
  const [before, now] = [ruleFor(from), ruleFor(to)];
  return now === undefined ? before !== undefined && !isException(before) : now === except + to;
}

/**
 * What is tracked and left out by itself goes along with items that have another path now: the rules to add for them. The old
 * ones stay, for what versions have at the old paths counts as deleted now.
 */
export function movedRules(
  rules: readonly string[],
  moved: readonly [from: string, to: string][],
  status: ReadonlyMap<string, ProtoStatusItem>,
): string[] {
  // The list names a folder before what lies in it.
  const isLeftOut = (path: string): boolean =>
    isException(rules.findLast((rule) => isInFolder(path, placeOf(rule))) ?? '');
  return moved.flatMap(([from, to]) => {
    // Whoever puts something there doesn't want it in versions, or on a server.
    if (parentPath(from) !== parentPath(to) && isLeftOut(to)) return [];
    return (
      rules
        .filter((rule) => isInFolder(placeOf(rule), from))
        .map((rule) => rule.slice(0, -placeOf(rule).length) + to + placeOf(rule).slice(from.length))
        // Whoever gives a draft the name of a saved file wants it to be that file now.
        .filter((rule) => !isException(rule) || !isSaved(status.get(placeOf(rule))))
    );
  });
}
