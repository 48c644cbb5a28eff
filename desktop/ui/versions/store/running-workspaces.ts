import { signal } from '@angular/core';

/** The workspaces in which an operation runs. A view that asks is drawn anew when the answer changes. */
export class RunningWorkspaces {
  private readonly workdirs = signal<ReadonlySet<string>>(new Set());

  has(workdir: string): boolean {
    return this.workdirs().has(workdir);
  }

  add(workdir: string): void {
    this.workdirs.update((running) => new Set(running).add(workdir));
  }

  delete(workdir: string): void {
    this.workdirs.update((running) => new Set([...running].filter((each) => each !== workdir)));
  }
}
