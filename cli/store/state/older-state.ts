import { groundOf, hasGround, inOrder, setGround } from './ground.ts';
import { newExperiment, type Experiment, type State, type Store } from './model.ts';
import { learnMessage } from './version-files.ts';
import type { Version } from './version-list.ts';

// Stores of the program's first days: this brings them up to date when they are first opened, and the next change saves them
// in the form of today. Nothing else has to know of them.

/** There, state.json has everything in one line, and versions as an object by hash. */
export const olderVersions = (versions: unknown): Version[] => Object.values(versions as Record<string, Version>);

/** In the very first of them, Main has an object for its properties, no choices, and perhaps no target. */
export const olderExperiment = (each: Experiment): Experiment =>
  !each.properties || Array.isArray(each.properties)
    ? each
    : { ...newExperiment({ ...each, target: each.target ?? 'main' }), properties: [] };

/**
 * There, only the files of versions have their messages, and a version without a ground has that of its nearest ancestor
 * with one.
 */
export function bringUpToDate(store: Store, state: State): void {
  if (state.namesGrounds) return;
  state.namesGrounds = true;
  for (const version of inOrder(state)) {
    if (version.written === undefined) learnMessage(store, version);
    if (state.given !== undefined && !hasGround(version))
      setGround(version, groundOf(state.versions.get(version.parent)));
  }
}
