import { DestroyRef, inject, Injectable, signal } from '@angular/core';
import { formatTimeAgo, humanReadableTimeAgoRavelintTimestamp } from '../text/format.ts';

const MINUTE_MS = 60_000;

/** Says how long ago things were. Whoever draws an age draws it anew every minute. */
@Injectable({ providedIn: 'root' })
export class Ages {
  private readonly minutes = signal(0);

  constructor() {
    const clock = setInterval(() => this.minutes.update((count) => count + 1), MINUTE_MS);
    inject(DestroyRef).onDestroy(() => clearInterval(clock));
  }

  of(time: number): string {
    this.minutes();
    return formatTimeAgo(time);
  }

  /** Of a server's timestamp; nothing when it is empty. */
  ofTimestamp(seconds: string): string {
    this.minutes();
    return seconds && humanReadableTimeAgoRavelintTimestamp(seconds);
  }
}
