import { cmdStatus, emptyProtoMap, StatusFilter } from '../../backend/index.ts';
import { WorkdirValue } from '../../core/index.ts';
import { ProtoCmdStatus, type ProtoStatusItem } from '../../schema/index.ts';
import { LastFailures } from './last-failures.ts';
import { RunningWorkspaces } from './running-workspaces.ts';
import { type StoreEvents, tell } from './store-events.ts';
import { forgetRun, keepUntilSettled, type WorkspaceTaskQueue } from './workspace-task-queue.ts';
import type { IgnoredInDirResult } from './workspace-store-record.ts';

/** What a request makes of a scan that runs already: it may have missed the change that prompted the request. */
export const StatusScanMode = { Invalidating: 0, DiscardIfInFlight: 1 } as const;
export type StatusScanMode = (typeof StatusScanMode)[keyof typeof StatusScanMode];

type Runs<T> = Map<string, Promise<T>>;

/** Compares working copies with their stores, as seldom as it can, since a scan of a large one takes long. */
export class StatusScans {
  private readonly _statusItems = new Map<string, WorkdirValue<ProtoCmdStatus>>();
  private readonly _ignoredInDir = new Map<string, WorkdirValue<IgnoredInDirResult>>();
  /** Queued, and not started. */
  private readonly _pendingStatus: Runs<void> = new Map();
  /** Queued or running. */
  private readonly _inFlightStatus: Runs<void> = new Map();
  private readonly _pendingOneOffStatus = new Map<string, Runs<ProtoCmdStatus>>();
  private readonly _pendingIgnoredInDir = new Map<string, Runs<void>>();
  private readonly _statusBlocks = new Map<string, number>();
  private readonly _statusRunning = new RunningWorkspaces();
  readonly failures = new LastFailures();
  private readonly queue: WorkspaceTaskQueue;
  private readonly events: StoreEvents;

  constructor(queue: WorkspaceTaskQueue, events: StoreEvents) {
    this.queue = queue;
    this.events = events;
  }

  status(workdir: string, mode: StatusScanMode): Promise<void> {
    if (this.isBlocked(workdir)) return Promise.resolve();
    const running = mode === StatusScanMode.DiscardIfInFlight ? this._inFlightStatus.get(workdir) : undefined;
    const joined = running ?? this._pendingStatus.get(workdir);
    if (joined) return joined;
    const scan: Promise<void> = this.queue.enqueue(workdir, () => {
      forgetRun(this._pendingStatus, workdir, scan);
      return this.failures.watch(workdir, () => this.scan(workdir));
    });
    this._pendingStatus.set(workdir, scan);
    keepUntilSettled(this._inFlightStatus, workdir, scan);
    return scan;
  }

  private async scan(workdir: string): Promise<void> {
    this._statusRunning.add(workdir);
    tell(this.events.onStartStatus$, workdir);
    try {
      const filter = StatusFilter.Default | StatusFilter.Directories;
      this.replace(workdir, await cmdStatus(workdir, { filter, muteUntouchedAllIncluded: true }));
    } finally {
      this._statusRunning.delete(workdir);
    }
  }

  /** Scans one folder, or everything when the path is empty, without touching what is known of the workspace. */
  oneOffStatus(workdir: string, fullWorkspace: boolean, relpath: string): Promise<ProtoCmdStatus> {
    return this.joinPending(this._pendingOneOffStatus, workdir, `${fullWorkspace ? 1 : 0}:${relpath}`, async () => {
      tell(this.events.onStartOneOffStatus$, workdir);
      const one = relpath ? StatusFilter.DirectoryOnly : StatusFilter.Default;
      const reply = await cmdStatus(workdir, { filter: StatusFilter.Directories | one, relpath, fullWorkspace });
      tell(this.events.onFinishOneOffStatus$, new WorkdirValue(workdir, reply));
      return reply;
    });
  }

  refreshIgnoredInDir(workdir: string, relpath: string): Promise<void> {
    return this.joinPending(this._pendingIgnoredInDir, workdir, relpath, async () => {
      const reply = await cmdStatus(workdir, { filter: StatusFilter.Default, relpath, ignoredOnly: true });
      const found = new WorkdirValue(workdir, { relpath, statusItems: reply.getStatusesMap() });
      this._ignoredInDir.set(workdir, found);
      tell(this.events.onFinishIgnoredInDir$, found);
    });
  }

  /** Queues a scan, or joins the same one while it has yet to start. */
  private joinPending<T>(
    pendingScans: Map<string, Runs<T>>,
    workdir: string,
    key: string,
    task: () => Promise<T>,
  ): Promise<T> {
    const pending: Runs<T> = pendingScans.get(workdir) ?? new Map();
    pendingScans.set(workdir, pending);
    const joined = pending.get(key);
    if (joined) return joined;
    const scan: Promise<T> = this.queue.enqueue(workdir, () => {
      forgetRun(pending, key, scan);
      return task();
    });
    pending.set(key, scan);
    return scan;
  }

  /** Keeps later requests from joining scans that began before a change. Those scans still run. */
  forgetRequests(workdir: string): void {
    this._pendingStatus.delete(workdir);
    this._inFlightStatus.delete(workdir);
    this._pendingOneOffStatus.delete(workdir);
    this._pendingIgnoredInDir.delete(workdir);
  }

  isBlocked(workdir: string): boolean {
    return this._statusBlocks.has(workdir);
  }

  async runWithStatusBlocked<T>(workdir: string, fn: () => Promise<T>): Promise<T> {
    const blocks = this._statusBlocks.get(workdir) ?? 0;
    this._statusBlocks.set(workdir, blocks + 1);
    try {
      return await fn();
    } finally {
      const left = this._statusBlocks.get(workdir)! - 1;
      if (left) this._statusBlocks.set(workdir, left);
      else this._statusBlocks.delete(workdir);
    }
  }

  replace(workdir: string, status: ProtoCmdStatus): void {
    const value = new WorkdirValue(workdir, status);
    this._statusItems.set(workdir, value);
    tell(this.events.onFinishStatus$, value);
  }

  /** Changes the known status of some paths in place. */
  rewrite(workdir: string, paths: Iterable<string>, change: (status: number) => number): void {
    const items = this.getItems(workdir);
    for (const path of paths) {
      const item = items.get(path);
      item?.setStatus(change(item.getStatus()));
    }
  }

  /** Tells the known status again, after it was changed in place. */
  announce(workdir: string): void {
    const status = this._statusItems.get(workdir)?.getContents();
    if (status) tell(this.events.onFinishStatus$, new WorkdirValue(workdir, status));
  }

  isRunning(workdir: string): boolean {
    return this._statusRunning.has(workdir);
  }

  getItems(workdir: string): Map<string, ProtoStatusItem> {
    return this._statusItems.get(workdir)?.getContents().getStatusesMap() ?? emptyProtoMap();
  }

  getIgnoredInDir(workdir: string): IgnoredInDirResult | null {
    return this._ignoredInDir.get(workdir)?.getContents() ?? null;
  }
}
