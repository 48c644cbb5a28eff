import { type Observable, Subject } from 'rxjs';
import { askUnchanged } from '../backend/index.ts';
import type { ServerCalls } from '../connection/index.ts';
import { type News, SingleFlight, WorkdirValue } from '../core/index.ts';
import { LiveMap } from '../widgets/index.ts';

interface ServerCacheOptions<T> {
  /** Drops a reply when another one was asked for meanwhile. */
  newestOnly?: boolean;
  /** Lets listeners hear of a failure too, with what was known before, or with this. */
  afterFailure?: T;
}

/** One thing that the window knows of each workspace's server: the last reply, and the news when there is another. */
export class ServerCache<T, Wishes extends unknown[] = []> {
  private readonly serverCalls: ServerCalls;
  private readonly query: (workdir: string, ...wishes: Wishes) => Promise<T>;
  private readonly options: ServerCacheOptions<T>;
  private readonly known = new LiveMap<WorkdirValue<T>>();
  private readonly latestRequest = new Map<string, number>();
  /** The request that the last reply belongs to. */
  private readonly answered = new Map<string, number>();
  /** Shared by whoever asks in the same moment, as every part of a screen does when its connection comes up. */
  private readonly requests = new SingleFlight<boolean>((fetch) =>
    new Promise((begin) => setTimeout(begin)).then(fetch),
  );
  private readonly started = new Subject<WorkdirValue<null>>();
  private readonly loaded = new Subject<WorkdirValue<T>>();

  readonly onStart$: Observable<WorkdirValue<null>> = this.started;
  readonly onLoad$: News<T> = this.loaded;

  constructor(
    serverCalls: ServerCalls,
    query: (workdir: string, ...wishes: Wishes) => Promise<T>,
    options: ServerCacheOptions<T> = {},
  ) {
    this.serverCalls = serverCalls;
    this.query = (workdir, ...wishes) => askUnchanged(() => query(workdir, ...wishes));
    this.options = options;
  }

  /** The last reply. Whoever draws it draws it anew when there is another. */
  get(workdir: string): WorkdirValue<T> | null {
    return this.known.get(workdir) ?? null;
  }

  /**
   * Asks the server of a workspace, if somebody is signed in there. Fails when the server refuses, and resolves false
   * when the back end couldn't run.
   */
  request(workdir: string, ...wishes: Wishes): Promise<boolean> {
    const ask = (): Promise<T> => this.query(workdir, ...wishes);
    return this.requests.runAnew(JSON.stringify([workdir, wishes]), () =>
      this.fetch(workdir, () => this.serverCalls.run(workdir, ask)),
    );
  }

  /** The same for what nobody has asked for: a lost session only shows, and no dialog asks for the password. */
  requestQuietly(workdir: string, ...wishes: Wishes): Promise<boolean> {
    return this.requests.runAnew(JSON.stringify([workdir, wishes, 'quietly']), () =>
      // A connection that comes up has this asked again.
      this.fetch(workdir, () => this.query(workdir, ...wishes), 0),
    );
  }

  private async fetch(workdir: string, ask: () => Promise<T>, patience?: number): Promise<boolean> {
    if (!(await this.serverCalls.canAsk(workdir, patience))) return true;
    const request = (this.latestRequest.get(workdir) ?? 0) + 1;
    this.latestRequest.set(workdir, request);
    this.started.next(new WorkdirValue(workdir, null));
    let reply: T;
    try {
      reply = await ask();
    } catch (error) {
      const { afterFailure } = this.options;
      if (afterFailure !== undefined)
        this.loaded.next(new WorkdirValue(workdir, this.get(workdir)?.getContents() ?? afterFailure));
      await this.serverCalls.settle(workdir, error);
      return false;
    }
    // A slow reply can be older than the one that is known.
    const isOld = request < (this.answered.get(workdir) ?? 0);
    if (isOld || (this.options.newestOnly && this.latestRequest.get(workdir) !== request)) return true;
    this.answered.set(workdir, request);
    const value = new WorkdirValue(workdir, reply);
    this.known.set(workdir, value);
    this.loaded.next(value);
    return true;
  }
}
