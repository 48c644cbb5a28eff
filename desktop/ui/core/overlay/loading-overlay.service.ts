import { Injectable } from '@angular/core';
import { BehaviorSubject, type Observable } from 'rxjs';
import { drawHint, OVERLAY_HINTS } from './overlay-hints.ts';

export interface LoadingOverlayState {
  readonly visible: boolean;
  readonly title: string;
  readonly message: string;
  /** A long message gives up its beginning and keeps its end. */
  readonly truncateStart: boolean;
  readonly hint: string;
  /** From 0 to 1; null while nothing is known. */
  readonly progress: number | null;
  /** Gives the overlay a cancel button. */
  readonly cancelHandler: (() => void) | null;
}

const hidden: LoadingOverlayState = {
  visible: false,
  title: '',
  message: '',
  truncateStart: false,
  hint: '',
  progress: null,
  cancelHandler: null,
};

const FIRST_HINT_MS = 1500;
const NEXT_HINT_MS = 6000;

/** The overlay that covers the window while the user must wait. Overlays don't nest: the last `show` counts. */
@Injectable({ providedIn: 'root' })
export class LoadingOverlayService {
  private readonly state = new BehaviorSubject(hidden);
  private hintTimer: ReturnType<typeof setTimeout> | undefined;
  private hideTimer: ReturnType<typeof setTimeout> | undefined;
  private lastHint = -1;
  /** The covers that haven't ended yet. */
  private readonly covers = new Set<object>();

  show(title: string): void {
    this.stopTimers();
    this.state.next({ ...hidden, visible: true, title });
    this.hintTimer = setTimeout(() => this.showHint(), FIRST_HINT_MS);
  }

  setTitle(title: string): void {
    this.change({ title });
  }

  setMessage(message: string, truncateStart = false): void {
    this.change({ message, truncateStart });
  }

  /** A number takes the place of the hints, for good; null only removes the number. */
  setProgress(progress: number | null): void {
    if (progress === null) return this.change({ progress });
    clearTimeout(this.hintTimer);
    this.change({ progress, hint: '' });
  }

  setCancellable(cancelHandler: (() => void) | null): void {
    this.change({ cancelHandler });
  }

  /** Takes effect in the next turn, so that a `show` right behind it doesn't make the overlay flicker. */
  hide(): void {
    this.stopTimers();
    this.hideTimer = setTimeout(() => this.state.next(hidden));
  }

  /** Covers the window for as long as the work takes, however it ends. */
  async cover<T>(title: string, work: () => Promise<T>): Promise<T> {
    const cover = {};
    this.covers.add(cover);
    this.show(title);
    try {
      return await work();
    } finally {
      this.covers.delete(cover);
      this.hide();
    }
  }

  /** Lets the person answer a question in between, and covers the window again if the work under it still goes on. */
  async uncover<T>(question: () => Promise<T>): Promise<T> {
    const { visible, title } = this.state.value;
    const cover = visible ? [...this.covers].at(-1) : undefined;
    this.hide();
    try {
      return await question();
    } finally {
      if (cover && this.covers.has(cover)) this.show(title);
    }
  }

  getState(): Observable<LoadingOverlayState> {
    return this.state;
  }

  getStateSnapshot(): LoadingOverlayState {
    return this.state.value;
  }

  private change(part: Partial<LoadingOverlayState>): void {
    this.state.next({ ...this.state.value, ...part });
  }

  private showHint(): void {
    this.lastHint = drawHint(OVERLAY_HINTS.length, this.lastHint);
    this.change({ hint: OVERLAY_HINTS[this.lastHint] });
    this.hintTimer = setTimeout(() => this.showHint(), NEXT_HINT_MS);
  }

  private stopTimers(): void {
    clearTimeout(this.hintTimer);
    clearTimeout(this.hideTimer);
  }
}
