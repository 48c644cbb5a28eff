import { effect, inject, Injectable, signal, untracked } from '@angular/core';
import { dateTimeFormatter, type FileStatus, formatBytes, lstatMany } from '../../core/index.ts';
import type { BrowserItem, ItemSysStats } from '../../widgets/index.ts';
import { BrowserLocation } from './browser-location.ts';
import { ItemLayout } from './item-layout.ts';
import { ItemSources } from './item-sources.ts';

const unknown: ItemSysStats = { size: 0, mtime: 0, sizeStr: '', mtimeStr: '' };
const MOST_AT_ONCE = 256;

function sysStatsOf({ size, mtimeMs, isDirectory }: FileStatus): ItemSysStats {
  return {
    size,
    mtime: mtimeMs,
    sizeStr: isDirectory ? '' : formatBytes(size),
    mtimeStr: dateTimeFormatter.format(mtimeMs),
  };
}

/** Sizes and times of items, read when the items are drawn: a folder can hold far more than anyone looks at. */
@Injectable()
export class ItemFacts {
  private readonly layout = inject(ItemLayout);
  private readonly location = inject(BrowserLocation);
  private readonly sources = inject(ItemSources);

  private readonly stats = signal(new Map<string, ItemSysStats>(), { equal: () => false });
  private readonly statQueue = new Set<string>();
  private statProcessing = false;

  constructor() {
    effect(() => {
      const drawn = this.layout.drawnItems();
      untracked(() => {
        this.read(drawn);
        const nav = this.location.activeNav();
        if (nav.isInWorkspace) for (const source of this.sources.all) source.show?.(nav, drawn);
      });
    });
  }

  sysStatsOf(abspath: string): ItemSysStats {
    return this.stats().get(abspath) ?? unknown;
  }

  /** Whatever is known may have changed. The items in view keep their facts until there are new ones. */
  readAgain(): void {
    const known = this.stats();
    const drawn = this.layout.drawnItems().filter(({ hasDiskData }) => hasDiskData);
    this.stats.set(new Map(drawn.map(({ stats }) => [stats.abspath, known.get(stats.abspath) ?? unknown])));
    for (const { stats } of drawn) this.statQueue.add(stats.abspath);
    void this.processQueue();
  }

  forget(): void {
    this.stats.set(new Map());
  }

  private read(items: readonly BrowserItem[]): void {
    const known = this.stats();
    for (const { hasDiskData, stats } of items) {
      if (!hasDiskData || known.has(stats.abspath)) continue;
      known.set(stats.abspath, unknown);
      this.statQueue.add(stats.abspath);
    }
    void this.processQueue();
  }

  private async processQueue(): Promise<void> {
    if (this.statProcessing) return;
    this.statProcessing = true;
    try {
      while (this.statQueue.size) {
        const paths = [...this.statQueue].slice(0, MOST_AT_ONCE);
        for (const path of paths) this.statQueue.delete(path);
        const found = await lstatMany(paths);
        const known = this.stats();
        for (const [place, status] of found.entries()) if (status) known.set(paths[place]!, sysStatsOf(status));
        this.stats.set(known);
      }
    } catch (error) {
      console.error(error);
    } finally {
      this.statProcessing = false;
    }
  }
}
