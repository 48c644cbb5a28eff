import { change } from './working/change.ts';
import { GivenUp } from './working/unfinished.ts';
import { closeGap, completeList, findGap } from './state/found-versions.ts';
import type { State, Store } from './state/model.ts';
import { readState } from './state/state.ts';

/** Reads the state for a command that tells which versions there are, and completes a list that is older than these. */
export async function readWholeList(store: Store): Promise<State> {
  const state = readState(store);
  const gap = findGap(store, state);
  if (!gap) return state;
  try {
    await change(store, (now) => completeList(store, now));
    return readState(store);
  } catch (error) {
    if (error instanceof GivenUp) throw error;
    // The disk may be read-only: tell at least what is there.
    closeGap(state, gap);
    return state;
  }
}
