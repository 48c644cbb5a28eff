import { InjectionToken, type Type } from '@angular/core';
import type { WorkspaceView } from '../core/index.ts';

/** A view that takes the full width of a workspace. The area that has one provides it here, and its tab appears. */
export interface WorkspaceViewEntry {
  view: WorkspaceView;
  component: Type<unknown>;
}

export const WORKSPACE_VIEWS = new InjectionToken<readonly WorkspaceViewEntry[]>('WORKSPACE_VIEWS');
