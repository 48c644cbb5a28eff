import { TaskQueue } from '../../core/index.ts';

/** Runs the tasks of each workspace one after the other, in the order in which they came. */
export class WorkspaceTaskQueue {
  private readonly _taskQueues = new Map<string, TaskQueue>();

  enqueue<T>(workdir: string, task: () => Promise<T>): Promise<T> {
    const queue = this._taskQueues.get(workdir) ?? new TaskQueue();
    this._taskQueues.set(workdir, queue);
    return queue.run(task);
  }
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
