import { filter, type MonoTypeOperatorFunction, type Observable } from 'rxjs';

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

/** What the window hears of all its workspaces. */
export type News<T> = Observable<WorkdirValue<T>>;

/** Lets only the news of one workspace pass: the one that `workdir` names when they come. */
export function newsOf<T>(workdir: () => string): MonoTypeOperatorFunction<WorkdirValue<T>> {
  return filter((value) => value.getCwd() !== '' && value.getCwd() === workdir());
}
