/** One fetch at a time for each workspace, and at most one that waits behind it, however many ask. */
export class PendingFetch {
  private readonly fetch: (workdir: string) => Promise<void>;
  private readonly _latestPendingFetch = new Map<string, Promise<void>>();
  private readonly _queuedPendingFetch = new Map<string, Promise<void>>();

  constructor(fetch: (workdir: string) => Promise<void>) {
    this.fetch = fetch;
  }

  /** A running fetch may have missed what the caller just changed, so it is joined only with `joinLatest`. */
  request(workdir: string, joinLatest: boolean): Promise<void> {
    const latest = this._latestPendingFetch.get(workdir);
    const joined = (joinLatest && latest) || this._queuedPendingFetch.get(workdir);
    if (joined) return joined;
    const next = this.fetchAfter(workdir, latest).finally(() => {
      if (this._latestPendingFetch.get(workdir) === next) this._latestPendingFetch.delete(workdir);
    });
    this._latestPendingFetch.set(workdir, next);
    this._queuedPendingFetch.set(workdir, next);
    return next;
  }

  private async fetchAfter(workdir: string, previous: Promise<void> | undefined): Promise<void> {
    await previous?.catch(() => undefined);
    this._queuedPendingFetch.delete(workdir);
    await this.fetch(workdir);
  }
}
