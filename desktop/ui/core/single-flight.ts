/** Work that runs once for each key at a time: whoever asks meanwhile gets the same answer. */
export class SingleFlight<T> {
  private readonly running = new Map<string, Promise<T>>();

  run(key: string, work: () => Promise<T>): Promise<T> {
    const known = this.running.get(key);
    if (known) return known;
    const pending = work().finally(() => this.running.delete(key));
    this.running.set(key, pending);
    return pending;
  }

  isRunning(key: string): boolean {
    return this.running.has(key);
  }
}
