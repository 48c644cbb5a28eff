import { Injectable, signal } from '@angular/core';

const MOST_WAITING = 256;
const MOST_AT_ONCE = 16;
const PAUSE_MS = 32;

/** A picture of a file as it was at some time. */
interface Shown {
  stamp: number;
  url: string;
}
interface Wanted {
  stamp: number;
  load: () => Promise<string>;
}

/**
 * Loads the pictures that a view draws. Those asked for last come first, since they are in view; what nobody has come to
 * for long falls out.
 */
@Injectable()
export class ThumbnailQueue {
  private readonly shown = signal<ReadonlyMap<string, Shown>>(new Map());
  /** By path, the oldest first. */
  private readonly wanted = new Map<string, Wanted>();
  private readonly loading = new Map<string, number>();
  private readonly arrived = new Map<string, Shown>();
  private readonly failed = new Map<string, number>();
  private isWaking = false;

  /**
   * The newest picture of a path, if there is one. Asking has the picture of this state loaded, and whoever has asked is
   * drawn anew when it is there.
   */
  pictureOf(path: string, stamp: number, load: () => Promise<string>): string | undefined {
    const shown = this.shown().get(path);
    const isKnown = [shown?.stamp, this.loading.get(path), this.failed.get(path)].includes(stamp);
    if (!isKnown) this.want(path, { stamp, load });
    return shown?.url;
  }

  /** Gives what couldn't be loaded another chance. */
  retry(): void {
    this.failed.clear();
  }

  /** Forgets all pictures. */
  forget(): void {
    this.retry();
    if (this.shown().size) this.shown.set(new Map());
  }

  private want(path: string, wanted: Wanted): void {
    this.wanted.delete(path);
    this.wanted.set(path, wanted);
    if (this.wanted.size > MOST_WAITING) this.wanted.delete(this.wanted.keys().next().value!);
    this.wake();
  }

  /** A view draws many items at once: their pictures are asked for together, and shown together. */
  private wake(): void {
    if (this.isWaking) return;
    this.isWaking = true;
    setTimeout(() => {
      this.isWaking = false;
      if (this.arrived.size) this.shown.update((before) => new Map([...before, ...this.arrived]));
      this.arrived.clear();
      this.loadNewest();
    }, PAUSE_MS);
  }

  private loadNewest(): void {
    const free = MOST_AT_ONCE - this.loading.size;
    if (free <= 0) return;
    for (const [path, { stamp, load }] of [...this.wanted].slice(-free).reverse()) {
      this.wanted.delete(path);
      this.loading.set(path, stamp);
      void this.load(path, stamp, load);
    }
  }

  private async load(path: string, stamp: number, load: () => Promise<string>): Promise<void> {
    const url = await load().catch((error: unknown) => {
      console.error(error);
      return '';
    });
    this.loading.delete(path);
    if (url) this.arrived.set(path, { stamp, url });
    else this.failed.set(path, stamp);
    this.loadNewest();
    if (this.arrived.size) this.wake();
  }
}
