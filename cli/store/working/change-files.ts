import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { Failure, failureOf } from '../../failure.ts';
import { putBack } from './aside.ts';
import { diskPath } from '../disk/disk-names.ts';
import { statsAt } from '../disk/files.ts';
import { standOn } from '../state/ground.ts';
import { withLock } from '../disk/lock.ts';
import { readState, stateToChange, storeAt, writeState, type State, type Store } from '../state/state.ts';
import { isChangedSince } from './swap.ts';
import { forgetUndertaking, markOf, noteUndertaking, readUndertaking, type Undertaking } from './unfinished.ts';
import { carryOut, checkLeft, checkWay, holds, type Left, type Plan } from './working-copy.ts';

interface Change<T> {
  /** What becomes of the files, if anything. */
  plan?: Plan | undefined;
  reply: T;
}

/**
 * Changes the state and then the files of the workspace, under the lock. The plan is written to a journal first: if
 * this run is killed, the next one finishes it, since half a restore would look like changes that somebody has made.
 */
export async function changeFiles<T>(store: Store, work: (state: State) => Promise<Change<T>>): Promise<T> {
  const { root, folder } = store;
  return withLock(folder, async () => {
    const state = stateToChange(store);
    const { given } = state;
    const { plan, reply } = await work(state);
    if (!plan?.writes.length && !plan?.deletes.length) {
      writeState(store, state);
      return reply;
    }
    const inTheWay = checkWay(root, plan);
    const { writes, deletes, since = { disk: Date.now(), here: Date.now() } } = plan;
    noteUndertaking(folder, { mark: markOf(state), writes, deletes, since, given });
    try {
      writeState(store, state);
    } catch (error) {
      forgetUndertaking(folder);
      throw error;
    }
    const left = await carryOut(store, plan, inTheWay);
    await keepGiven(store, state, given, left);
    forgetUndertaking(folder);
    checkLeft(left, plan);
    return reply;
  });
}

/** For files that weren't replaced, puts back what the state says about their revision on the server. */
async function keepGiven(
  store: Store,
  state: State,
  given: string | undefined,
  { lost, changed }: Left,
): Promise<void> {
  const left = new Set([...lost, ...changed]);
  if (!left.size || given === undefined || given === state.given) return;
  await standOn(store, state, given, (path) => left.has(path));
  writeState(store, state);
}

/** Finishes what a killed run has left in the journal. The caller holds the lock. */
export async function finishUndertaking(folder: string): Promise<void> {
  putBack(folder);
  const undertaking = readUndertaking(folder);
  const store = storeAt(dirname(folder));
  try {
    if (undertaking) await goOn(store, undertaking);
  } catch (error) {
    const { message } = failureOf(error);
    if (['ENOSPC', 'EDQUOT'].includes((error as NodeJS.ErrnoException).code ?? ''))
      throw new Failure('refused', `${message} The last restore will be finished as soon as there is room.`);
    forgetUndertaking(folder);
    throw new Failure(
      'refused',
      `The last restore was interrupted and can't be completed now. The files it didn't get to show as changed. ${message}`,
    );
  }
  forgetUndertaking(folder);
}

async function goOn(store: Store, { mark, writes, deletes, since, given }: Undertaking): Promise<void> {
  const state = readState(store);
  // The run was killed before it saved the state, so it has changed no files yet.
  if (mark !== markOf(state)) return;
  // Checked again: somebody may have changed the folder since, or put a symlink into it.
  checkWay(store.root, { writes, deletes });
  const plan: Plan = { writes: [], deletes, since, goesOn: true };
  const changed: string[] = [];
  for (const [path, item] of writes) {
    const place = diskPath(store.root, path);
    const stats = statsAt(place);
    // Workspace files aren't fsynced: after a power cut a new one can be empty.
    const isEmptied = item.size > 0 && stats?.isFile() && !stats.size;
    if (isEmptied) rmSync(place);
    if (isEmptied || !isChangedSince(stats, since)) plan.writes.push([path, item]);
    else if (!holds(place, item)) changed.push(path);
  }
  const left = await carryOut(store, plan);
  await keepGiven(store, state, given, { ...left, changed: [...left.changed, ...changed] });
  checkLeft(left, plan);
}
