/** Work that runs once for each key at a time, however many ask for it. */
export class SingleFlight<T> {
  private readonly latest = new Map<string, Promise<T>>();
  /** Those that have yet to begin. */
  private readonly waiting = new Map<string, Promise<T>>();

  /** Whoever asks meanwhile gets the same answer. */
  run(key: string, work: () => Promise<T>): Promise<T> {
    return this.latest.get(key) ?? this.keep(key, work());
  }

  /**
   * For an answer that knows what has just changed, which a running one may have missed: whoever asks meanwhile shares a
   * single run behind it.
   */
  runAnew(key: string, work: () => Promise<T>): Promise<T> {
    const waiting = this.waiting.get(key);
    if (waiting) return waiting;
    const next = this.keep(key, this.runAfter(this.latest.get(key), key, work));
    this.waiting.set(key, next);
    return next;
  }

  isRunning(key: string): boolean {
    return this.latest.has(key);
  }

  private async runAfter(previous: Promise<T> | undefined, key: string, work: () => Promise<T>): Promise<T> {
    await previous?.catch(() => undefined);
    this.waiting.delete(key);
    return work();
  }

  private keep(key: string, pending: Promise<T>): Promise<T> {
    const kept = pending.finally(() => {
      if (this.latest.get(key) === kept) this.latest.delete(key);
    });
    this.latest.set(key, kept);
    return kept;
  }
}
