import { signal } from '@angular/core';

/** Why an operation failed the last time in each workspace. A view that asks is drawn anew when the answer changes. */
export class LastFailures {
  private readonly failures = signal<ReadonlyMap<string, unknown>>(new Map());

  /** Nothing when it went well, or has yet to run. */
  of(workdir: string): unknown {
    return this.failures().get(workdir);
  }

  /** Runs the operation, and keeps how it ended. */
  async watch<T>(workdir: string, operation: () => Promise<T>): Promise<T> {
    try {
      const result = await operation();
      if (this.failures().has(workdir)) this.change((failures) => failures.delete(workdir));
      return result;
    } catch (error) {
      this.change((failures) => failures.set(workdir, error));
      throw error;
    }
  }

  private change(edit: (failures: Map<string, unknown>) => unknown): void {
    const failures = new Map(this.failures());
    edit(failures);
    this.failures.set(failures);
  }
}
