import { type Observable, Subject } from 'rxjs';

/** A value that announces every setting of it, also to the value it had. */
export class AnnouncedValue<T> {
  private value: T;
  private readonly announced = new Subject<T>();
  readonly onSet$: Observable<T> = this.announced;

  constructor(value: T) {
    this.value = value;
  }

  get(): T {
    return this.value;
  }

  set(value: T): void {
    this.value = value;
    this.announced.next(value);
  }
}
