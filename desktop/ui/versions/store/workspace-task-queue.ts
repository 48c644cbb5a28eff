/** Runs the tasks of each workspace one after the other, in the order in which they came. */
export class WorkspaceTaskQueue {
  private readonly _taskQueues = new Map<string, Promise<unknown>>();

  /**
   * The task never starts within this call, so that the caller can note the promise first. A task that fails
   * doesn't keep the next one from its turn.
   */
  enqueue<T>(workdir: string, task: () => Promise<T>): Promise<T> {
    const run = runQueued(this._taskQueues.get(workdir), task);
    keepUntilSettled(this._taskQueues, workdir, run);
    return run;
  }
}

async function runQueued<T>(previous: Promise<unknown> | undefined, task: () => Promise<T>): Promise<T> {
  await previous?.catch(() => undefined);
  return task();
}

/** Notes a run under a key for as long as it lasts, unless another one has taken its place by then. */
export function keepUntilSettled<K, T>(runs: Map<K, Promise<T>>, key: K, run: Promise<T>): void {
  runs.set(key, run);
  const forget = (): void => forgetRun(runs, key, run);
  run.then(forget, forget);
}

export function forgetRun<K, T>(runs: Map<K, Promise<T>>, key: K, run: Promise<T>): void {
  if (runs.get(key) === run) runs.delete(key);
}

/** Joins the run that is noted under this key, or starts one. */
export function joinRun<K, T>(runs: Map<K, Promise<T>>, key: K, start: () => Promise<T>): Promise<T> {
  const joined = runs.get(key);
  if (joined) return joined;
  const run = start();
  keepUntilSettled(runs, key, run);
  return run;
}
