import { signal } from '@angular/core';

interface Selected {
  /** In the order in which they were selected. */
  readonly keys: ReadonlySet<string>;
  readonly active: string | null;
}

const nothing: Selected = { keys: new Set(), active: null };

/** What is selected in a list, by key. Commands act on all of it; ranges and details start from the active key. */
export class MultiSelection {
  private readonly selected = signal(nothing);

  select(key: string): void {
    this.selected.set({ keys: new Set([key]), active: key });
  }

  toggle(key: string): void {
    const { keys } = this.selected();
    if (!keys.has(key)) this.selected.set({ keys: new Set(keys).add(key), active: key });
    else this.keep((each) => each !== key);
  }

  /** The active key stays, so that the next range starts where this one did. */
  selectRange(keys: readonly string[], additive = false): void {
    const before = this.selected();
    this.selected.set({ keys: new Set(additive ? [...before.keys, ...keys] : keys), active: before.active });
  }

  clear(): void {
    this.selected.set(nothing);
  }

  /** Forgets the keys that their list no longer shows. */
  pruneToLiveKeys(live: readonly string[]): void {
    const shown = new Set(live);
    this.keep((key) => shown.has(key));
  }

  hasSelection(): boolean {
    return this.size() > 0;
  }

  getActive(): string | null {
    return this.selected().active;
  }

  isSelected(key: string): boolean {
    return this.selected().keys.has(key);
  }

  getAll(): string[] {
    return [...this.selected().keys];
  }

  size(): number {
    return this.selected().keys.size;
  }

  private keep(stays: (key: string) => boolean): void {
    const { keys, active } = this.selected();
    const kept = [...keys].filter(stays);
    this.selected.set({ keys: new Set(kept), active: active === null || stays(active) ? active : (kept[0] ?? null) });
  }
}
