/** Work that runs once for each key at a time, however many ask for it. */
export class SingleFlight<T> {
  private readonly latest = new Map<string, Promise<T>>();
  /** Those that have yet to begin. */
  private readonly waiting = new Map<string, Promise<T>>();
  private readonly queue: ((run: () => Promise<T>) => Promise<T>) | undefined;

  /** Where other work has to take its turn as well, a queue says when a run begins, and never within the call. */
  constructor(queue?: (run: () => Promise<T>) => Promise<T>) {
    this.queue = queue;
  }

  /** Whoever asks meanwhile gets the same answer. */
  run(key: string, work: () => Promise<T>): Promise<T> {
    return this.latest.get(key) ?? (this.queue ? this.runAnew(key, work) : this.keep(key, work()));
  }

  /**
   * For an answer that knows what has just changed, which a running one may have missed: whoever asks meanwhile shares a
   * single run behind it.
   */
  runAnew(key: string, work: () => Promise<T>): Promise<T> {
    const waiting = this.waiting.get(key);
    if (waiting) return waiting;
    const run = (): Promise<T> => {
      this.waiting.delete(key);
      return work();
    };
    const next = this.keep(key, this.queue ? this.queue(run) : this.runAfter(this.latest.get(key), run));
    this.waiting.set(key, next);
    return next;
  }

  private async runAfter(previous: Promise<T> | undefined, run: () => Promise<T>): Promise<T> {
    await previous?.catch(() => undefined);
    return run();
  }

  private keep(key: string, pending: Promise<T>): Promise<T> {
    const kept = pending.finally(() => {
      if (this.latest.get(key) === kept) this.latest.delete(key);
    });
    this.latest.set(key, kept);
    return kept;
  }
}
