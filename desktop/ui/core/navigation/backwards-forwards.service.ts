import { Injectable } from '@angular/core';
import { TaskQueue } from '../task-queue.ts';

type Move = () => Promise<unknown>;

interface Entry {
  prevAction: Move;
  nextAction: Move;
}

const MOST_ENTRIES = 10;

/**
 * The window's one history: moves to folders, changes of the screen and of a workspace's view. Whoever made a
 * move stacks how to undo and to redo it; these two record nothing themselves.
 */
@Injectable({ providedIn: 'root' })
export class BackwardsForwardsService {
  private entries: Entry[] = [];
  /** Index of the last entry that is in effect; -1 when all are undone. */
  private current = -1;
  /** Two quick presses are two steps: the second waits until the first is done. */
  private readonly steps = new TaskQueue();

  stack(prevAction: Move, nextAction: Move): void {
    this.entries = [...this.entries.slice(0, this.current + 1), { prevAction, nextAction }].slice(-MOST_ENTRIES);
    this.current = this.entries.length - 1;
  }

  /** Undoes the last move; false when there is none. */
  goBackward(): Promise<boolean> {
    return this.steps.run(async () => {
      const entry = this.entries[this.current];
      if (!entry) return false;
      await entry.prevAction();
      if (this.entries[this.current] === entry) this.current--;
      return true;
    });
  }

  /** Redoes the next undone move; false when there is none. */
  goForward(): Promise<boolean> {
    return this.steps.run(async () => {
      const entry = this.entries[this.current + 1];
      if (!entry) return false;
      await entry.nextAction();
      if (this.entries[this.current + 1] === entry) this.current++;
      return true;
    });
  }

  canGoBackward(): boolean {
    return this.current >= 0;
  }

  canGoForward(): boolean {
    return this.current < this.entries.length - 1;
  }

  depth(): number {
    return this.entries.length;
  }

  position(): number {
    return this.current;
  }
}
