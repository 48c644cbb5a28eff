import { signal } from '@angular/core';

/** What is known by name, as of each workspace. Whoever looks into it while drawing is drawn anew when it changes. */
export class LiveMap<T> {
  private readonly entries = signal<ReadonlyMap<string, T>>(new Map());

  get(name: string): T | undefined {
    return this.entries().get(name);
  }

  has(name: string): boolean {
    return this.entries().has(name);
  }

  values(): Iterable<T> {
    return this.entries().values();
  }

  set(name: string, value: T): void {
    this.entries.update((entries) => new Map(entries).set(name, value));
  }

  delete(name: string): void {
    if (this.has(name)) this.keep((each) => each !== name);
  }

  keep(stays: (name: string) => boolean): void {
    this.entries.update((entries) => new Map([...entries].filter(([name]) => stays(name))));
  }
}
