import { InjectionToken, type Provider, type Signal, type Type } from '@angular/core';
import type { SelectionScope } from './selection-scopes.ts';

export const TIMELINE_SECTIONS = new InjectionToken<readonly Type<unknown>[]>('TIMELINE_SECTIONS');

/** Puts a section above "Local Versions" in the timeline. It lives as long as the column. */
export function provideTimelineSection(component: Type<unknown>): Provider {
  return { provide: TIMELINE_SECTIONS, useValue: component, multi: true };
}

/** What the strip at the top of the column says while something loads. */
export interface LoadingNote {
  id: string;
  text: string;
  tooltip: string;
  on: Signal<boolean>;
}

/** What a section wants to hear of the column. It joins with this while it is made. */
export interface TimelineTopic {
  /** Shows what is known of the workspace from earlier. */
  show?(workdir: string): void;
  /** Has everything looked at again. The answers come as news; the column tells the first failure of all sections. */
  refresh(workdir: string): Promise<unknown>;
  /** Selects every file of a list, if the list is one of this section. */
  selectAll?(scope: SelectionScope): void;
  loading?: readonly LoadingNote[];
  /** Why what the section shows may be out of date; empty when it isn't. */
  problem?: Signal<string>;
}
