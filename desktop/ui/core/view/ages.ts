import { DestroyRef, inject, Injectable, signal } from '@angular/core';
import { formatTimeAgo, humanReadableTimeAgoRavelintTimestamp } from '../text/format.ts';

const TICK_MS = 10_000;

/**
 * Says how long ago things were, by one clock: ages that are drawn at different times never contradict each other.
 * Whoever draws an age draws it anew when the clock moves on.
 */
@Injectable({ providedIn: 'root' })
export class Ages {
  private readonly now = signal(Date.now());

  constructor() {
    const clock = setInterval(() => this.now.set(Date.now()), TICK_MS);
    inject(DestroyRef).onDestroy(() => clearInterval(clock));
  }

  of(time: number): string {
    return formatTimeAgo(time, this.now());
  }

  /** Of a server's timestamp; nothing when it is empty. */
  ofTimestamp(seconds: string): string {
    return seconds && humanReadableTimeAgoRavelintTimestamp(seconds, this.now());
  }
}
