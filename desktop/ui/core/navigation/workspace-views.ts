import { InjectionToken, type Provider, type Type } from '@angular/core';
import type { WorkspaceView } from './project-view-state.service.ts';

/** A view that takes the full width of a workspace. The area that has one provides it, and its tab appears. */
export interface WorkspaceViewEntry {
  view: WorkspaceView;
  /** Imports the component, once somebody looks at the view. */
  load(): Promise<Type<unknown>>;
}

export const WORKSPACE_VIEWS = new InjectionToken<readonly WorkspaceViewEntry[]>('WORKSPACE_VIEWS');

export function provideWorkspaceView(view: WorkspaceView, load: WorkspaceViewEntry['load']): Provider {
  return { provide: WORKSPACE_VIEWS, useValue: { view, load } satisfies WorkspaceViewEntry, multi: true };
}
