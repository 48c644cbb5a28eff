import { computed, signal } from '@angular/core';

interface Named {
  readonly name: string;
}

const beginsWith = (name: string, text: string): boolean => name.startsWith(text);

/** One of many things by its name: typed, completed with the Enter key, or picked from the list of them. */
export class NameChoice<T extends Named> {
  readonly entries = signal<readonly T[]>([]);
  readonly text = signal('');
  /** What was picked, or typed in full while nothing else fits. */
  readonly chosen = signal<T | undefined>(undefined);
  /** What was picked doesn't narrow down its own list. */
  private readonly filter = signal('');
  readonly names: () => string[];

  /** `fits` compares small letters. */
  constructor(fits = beginsWith) {
    this.names = computed(() => {
      const text = this.filter().toLowerCase();
      return this.entries().flatMap(({ name }) => (fits(name.toLowerCase(), text) ? name : []));
    });
  }

  type(text: string): void {
    this.text.set(text);
    this.filter.set(text);
    this.chooseTyped();
  }

  chooseTyped(): void {
    const [only, ...others] = this.names();
    this.chosen.set(only === this.text() && !others.length ? this.entryNamed(only) : undefined);
  }

  pick(name: string): void {
    this.choose(this.entryNamed(name)!);
  }

  choose(entry: T): void {
    this.text.set(entry.name);
    this.filter.set('');
    this.chosen.set(entry);
  }

  /** Takes the first entry that fits what was typed. */
  complete(): void {
    const [first] = this.names();
    if (!this.chosen() && first !== undefined) this.pick(first);
  }

  private entryNamed(name: string): T | undefined {
    return this.entries().find((entry) => entry.name === name);
  }
}
