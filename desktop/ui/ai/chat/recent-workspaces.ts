/** The workspaces that were opened on this machine; the frame of the window keeps their list. */
export abstract class RecentWorkspaces {
  /** Loads the list, unless that has been done. */
  abstract init(): Promise<void>;
  /** By the `canonicalPath` of their folder. */
  abstract getWorkspaces(): ReadonlyMap<string, { name: string; workdir: string }>;
}
