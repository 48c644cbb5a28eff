import { isAtTerminal } from '../../files.ts';
import { takeLock } from '../disk/lock.ts';
import type { State, Store } from '../state/model.ts';
import { settleRemoved, stateToChange, writeState } from '../state/state.ts';
import { isUnfinished } from './unfinished.ts';

/** Signals that are ignored while the lock is held. Ctrl+C still works for a person at a terminal. */
const requests: NodeJS.Signals[] = ['SIGTERM', 'SIGHUP', ...(isAtTerminal() ? [] : ['SIGINT' as const])];
const goOn = (): void => {};

/**
 * Runs the work with an exclusive lock on the store, after finishing a restore that was killed. Signals that would end
 * this process are ignored until the work is done.
 */
export async function withLock<T>(folder: string, work: () => T | Promise<T>): Promise<T> {
  const lock = takeLock(folder);
  for (const signal of requests) process.on(signal, goOn);
  try {
    if (isUnfinished(folder)) await (await import('./change-files.ts')).putRight(folder);
    const result = await work();
    // The first COMMIT writes the database's first page, so that later locks work on a full disk too.
    lock.commit();
    return result;
  } finally {
    for (const signal of requests) process.off(signal, goOn);
    lock.close();
  }
}

/** Changes the state under the lock. Nothing is saved when `work` throws. */
export function change<T>(store: Store, work: (state: State) => T | Promise<T>): Promise<T> {
  return withLock(store.folder, async () => {
    const state = stateToChange(store);
    const result = await work(state);
    writeState(store, state);
    settleRemoved(store, state);
    return result;
  });
}
