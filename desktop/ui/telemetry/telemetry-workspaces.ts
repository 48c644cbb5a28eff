/** A workspace's name for the analytics service: it says nothing of the workspace itself. */
export class TelemetryWorkspace {
  readonly workdir: string;
  readonly uuid: string;
  /** When its size was last recorded, or when it was first seen. */
  lastDate: Date;

  constructor(workdir: string, uuid: string, lastDate: Date) {
    this.workdir = workdir;
    this.uuid = uuid;
    this.lastDate = lastDate;
  }

  recordedToday(): boolean {
    return this.lastDate.toDateString() === new Date().toDateString();
  }

  setToday(): void {
    this.lastDate = new Date();
  }
}

export class TelemetryWorkspaceList {
  readonly workspaces: TelemetryWorkspace[];

  constructor(workspaces: TelemetryWorkspace[] = []) {
    this.workspaces = workspaces;
  }

  getWorkspace(workdir: string): TelemetryWorkspace | undefined {
    return this.workspaces.find((workspace) => workspace.workdir === workdir);
  }

  addWorkspace(workdir: string): TelemetryWorkspace {
    const known = this.getWorkspace(workdir);
    if (known) return known;
    const now = new Date();
    now.setMilliseconds(0);
    const added = new TelemetryWorkspace(workdir, crypto.randomUUID(), now);
    this.workspaces.push(added);
    return added;
  }

  /** Reads the list from its file's content; fails when that makes no sense. */
  static fromJson(content: unknown): TelemetryWorkspaceList {
    const { workspaces = [] } = content as {
      workspaces?: { workdir: string; uuid: string; lastDate: string | null }[];
    };
    return new TelemetryWorkspaceList(
      workspaces.map(({ workdir, uuid, lastDate }) => new TelemetryWorkspace(workdir, uuid, new Date(lastDate ?? NaN))),
    );
  }
}
