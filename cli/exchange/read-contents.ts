import type { Stats } from 'node:fs';
import { readCache, writeCache } from '../store/disk/cache-file.ts';
import { mayBeMapped, mayChangeUnseen, stampOf } from '../store/disk/stamps.ts';
import type { Known } from '../store/scan/folder-scan.ts';
import { contentAt } from './agreement/server-contents.ts';
import type { Work } from './agreement/work.ts';

const cacheName = 'reconciled';
const layout = 1;

interface Cache {
  /** By local path. */
  files: [local: string, known: Known][];
}

/**
 * Remembers the contents of the files that a reconcile reads. No scan does that for untracked files, and those may be
 * far too large to read them each time.
 */
export class ReadContents {
  private readonly work: Work;
  private known: ReadonlyMap<string, Known> | undefined;
  private readonly now = new Map<string, Known>();
  private isNew = false;

  constructor(work: Work) {
    this.work = work;
  }

  /** The hash of a file that had these stats before. */
  of = (local: string, stats: Stats): string => {
    const { folder } = this.work.store;
    this.known ??= new Map(readCache<Cache>(folder, cacheName, layout)?.header.files);
    const stamp = stampOf(stats);
    const before = this.known.get(local);
    if (before?.[0] === stats.size && before[1] === stamp) {
      this.now.set(local, before);
      return before[2];
    }
    const hash = contentAt(this.work.paths.absolute(local));
    if (mayChangeUnseen(stats, folder) || mayBeMapped(stats, folder)) return hash;
    this.now.set(local, [stats.size, stamp, hash]);
    this.isNew = true;
    return hash;
  };

  /** Keeps what was read, and what is known of files that weren't chosen this time. */
  save(isChosen: (local: string) => boolean): void {
    if (!this.isNew) return;
    const others = [...this.known!].filter(([local]) => !isChosen(local));
    writeCache(this.work.store.folder, cacheName, layout, { files: [...others, ...this.now] } satisfies Cache, []);
  }
}
