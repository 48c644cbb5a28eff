import { LiveMap } from '../../widgets/index.ts';

/** Why an operation failed the last time in each workspace. */
export class LastFailures {
  private readonly failures = new LiveMap<unknown>();

  /** Nothing when it went well, or has yet to run. */
  of(workdir: string): unknown {
    return this.failures.get(workdir);
  }

  /** Runs the operation, and keeps how it ended. */
  async watch<T>(workdir: string, operation: () => Promise<T>): Promise<T> {
    try {
      const result = await operation();
      this.failures.delete(workdir);
      return result;
    } catch (error) {
      this.failures.set(workdir, error);
      throw error;
    }
  }
}
