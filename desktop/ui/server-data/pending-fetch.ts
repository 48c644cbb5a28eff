/** One fetch at a time for each workspace, and at most one that waits behind it, however many ask. */
export class PendingFetch {
  private readonly fetch: (workdir: string) => Promise<boolean>;
  private readonly _latestPendingFetch = new Map<string, Promise<boolean>>();
  private readonly _queuedPendingFetch = new Map<string, Promise<boolean>>();

  constructor(fetch: (workdir: string) => Promise<boolean>) {
    this.fetch = fetch;
  }

  /** A running fetch may have missed what the caller just changed, so it is joined only with `joinLatest`. */
  request(workdir: string, joinLatest: boolean): Promise<boolean> {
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

  private async fetchAfter(workdir: string, previous: Promise<boolean> | undefined): Promise<boolean> {
    await previous?.catch(() => undefined);
    this._queuedPendingFetch.delete(workdir);
    return this.fetch(workdir);
  }
}
