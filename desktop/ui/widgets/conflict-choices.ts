// Which side each file keeps. The order in which choices were made is the order in which they are carried out.

/** A side that is chosen again is given up. */
export function toggleChoice<Side>(choices: ReadonlyMap<string, Side>, file: string, side: Side): Map<string, Side> {
  const changed = new Map(choices);
  if (choices.get(file) === side) changed.delete(file);
  else changed.set(file, side);
  return changed;
}

export const chooseForAll = <Side>(
  choices: ReadonlyMap<string, Side>,
  files: Iterable<string>,
  side: Side,
): Map<string, Side> => new Map([...choices, ...[...files].map((file): [string, Side] => [file, side])]);

export const filesKeeping = <Side>(choices: ReadonlyMap<string, Side>, side: Side): string[] =>
  [...choices].filter(([, chosen]) => chosen === side).map(([file]) => file);
