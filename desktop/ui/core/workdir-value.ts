/** A value that belongs to one workspace folder. Caches and events carry it, so that listeners can drop what is not theirs. */
export class WorkdirValue<T> {
  readonly createdOn = new Date();
  private readonly workdir: string;
  private readonly contents: T;

  constructor(workdir: string, contents: T) {
    this.workdir = workdir;
    this.contents = contents;
  }

  getCwd(): string {
    return this.workdir;
  }

  getContents(): T {
    return this.contents;
  }
}
