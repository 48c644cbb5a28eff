import { Injectable } from '@angular/core';

/** What people had written of a changelist's description when they went on to something else. */
@Injectable({ providedIn: 'root' })
export class DescriptionDrafts {
  private readonly drafts = new Map<string, string>();

  keep(workdir: string, changelist: string, text: string): void {
    this.drafts.set(keyOf(workdir, changelist), text);
  }

  /** Hands it over, for the field in which it goes on. */
  take(workdir: string, changelist: string): string | undefined {
    const text = this.drafts.get(keyOf(workdir, changelist));
    this.drafts.delete(keyOf(workdir, changelist));
    return text;
  }
}

const keyOf = (workdir: string, changelist: string): string => `${changelist}@${workdir}`;
