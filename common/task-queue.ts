/** Runs tasks one after the other, in the order in which they came. One that fails keeps none of the others from its turn. */
export class TaskQueue {
  private last: Promise<unknown> = Promise.resolve();

  /** The task never starts within this call, so that the caller can note the promise first. */
  run<T>(task: () => Promise<T>): Promise<T> {
    const run = this.last.then(task);
    this.last = run.catch(() => undefined);
    return run;
  }
}
