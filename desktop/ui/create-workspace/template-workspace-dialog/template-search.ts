import { computed, signal } from '@angular/core';
import { takeUntilDestroyed, toObservable } from '@angular/core/rxjs-interop';
import { debounceTime, distinctUntilChanged } from 'rxjs';

/** How long the text must rest before the server is asked. */
const PAUSE = 300;

/** Finds a client workspace by the beginning of its name. The server is asked until it has named some, and then no more. */
export class TemplateSearch {
  private readonly ask: (filter: string) => Promise<readonly string[]>;
  private readonly onFailure: (error: unknown) => void;
  private readonly all = signal<readonly string[]>([]);
  private latest = '';

  readonly label = signal('');
  /** The client whose settings will be copied. */
  readonly source = signal<string | undefined>(undefined);
  readonly loading = signal(false);
  readonly isListOpen = signal(false);
  readonly filtered = computed(() => {
    const text = this.source() === undefined ? this.label().toLowerCase() : '';
    return this.all().filter((name) => name.toLowerCase().startsWith(text));
  });

  /** To be called where a dialog is made. */
  constructor(ask: (filter: string) => Promise<readonly string[]>, onFailure: (error: unknown) => void) {
    this.ask = ask;
    this.onFailure = onFailure;
    toObservable(this.label)
      .pipe(debounceTime(PAUSE), distinctUntilChanged(), takeUntilDestroyed())
      .subscribe((text) => void this.search(text));
  }

  type(text: string): void {
    this.source.set(undefined);
    this.label.set(text);
    this.takeExactMatch();
    this.isListOpen.set(true);
  }

  select(name: string): void {
    this.label.set(name);
    this.source.set(name);
    this.isListOpen.set(false);
  }

  complete(): void {
    const [first] = this.filtered();
    if (first !== undefined) this.select(this.source() ?? first);
  }

  private takeExactMatch(): void {
    const [only, ...others] = this.filtered();
    if (only === this.label() && !others.length) this.source.set(only);
  }

  private async search(text: string): Promise<void> {
    if (this.all().length) return;
    this.latest = text;
    this.loading.set(true);
    try {
      const names = await this.ask(text);
      // Of two answers the one for the newest text stays.
      if (this.latest !== text) return;
      this.all.set([...new Set(names)].sort());
      this.takeExactMatch();
    } catch (error) {
      this.onFailure(error);
    } finally {
      if (this.latest === text) this.loading.set(false);
    }
  }
}
