import { signal } from '@angular/core';
import { errorToMessage } from '../../backend/index.ts';

export const ResolveActionState = { Active: 0, InProgress: 1, Success: 2 } as const;
export type ResolveActionState = (typeof ResolveActionState)[keyof typeof ResolveActionState];

/** How long a dialog shows that all is settled before it closes. */
const SUCCESS_SHOWN_MS = 1000;

/** What a conflict dialog tells while it settles files. */
export class Resolving {
  readonly state = signal<ResolveActionState>(ResolveActionState.Active);
  readonly info = signal('');
  readonly success = signal('');
  readonly error = signal('');

  clear(): void {
    for (const line of [this.info, this.success, this.error]) line.set('');
  }

  /** Runs what a click on the button asks for; it says whether everything is settled now. */
  async run(resolve: () => Promise<boolean>): Promise<boolean> {
    this.state.set(ResolveActionState.InProgress);
    try {
      if (!(await resolve())) return false;
      this.state.set(ResolveActionState.Success);
      await new Promise((shown) => setTimeout(shown, SUCCESS_SHOWN_MS));
      return true;
    } catch (error) {
      this.error.set(errorToMessage(error));
      return false;
    } finally {
      this.state.set(ResolveActionState.Active);
    }
  }
}
