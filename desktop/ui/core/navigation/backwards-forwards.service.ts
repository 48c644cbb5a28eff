import { Injectable } from '@angular/core';
import { TaskQueue } from '../../../../common/task-queue.ts';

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

  /** Undoes the last move that can be undone; false when there is none. */
  goBackward(): Promise<boolean> {
    return this.steps.run(() =>
      this.go(
        this.entries.slice(0, this.current + 1).reverse(),
        ({ prevAction }) => prevAction(),
        (place) => place - 1,
      ),
    );
  }

  /** Redoes the next undone move that can be redone; false when there is none. */
  goForward(): Promise<boolean> {
    return this.steps.run(() =>
      this.go(
        this.entries.slice(this.current + 1),
        ({ nextAction }) => nextAction(),
        (place) => place,
      ),
    );
  }

  /** Passes over moves that lead nowhere any more, as their folder is gone. Fails when all of them do. */
  private async go(
    moves: Entry[],
    act: (entry: Entry) => Promise<unknown>,
    positionAfter: (place: number) => number,
  ): Promise<boolean> {
    const { entries } = this;
    const failures: unknown[] = [];
    for (const move of moves) {
      try {
        await act(move);
      } catch (error) {
        failures.push(error);
        continue;
      }
      // Else somebody has moved on meanwhile.
      if (this.entries === entries) this.current = positionAfter(entries.indexOf(move));
      return true;
    }
    if (failures.length) throw failures[0];
    return false;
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
