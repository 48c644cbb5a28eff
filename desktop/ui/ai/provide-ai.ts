import type { Provider } from '@angular/core';
import { provideWorkspaceView, WorkspaceView } from '../core/index.ts';

/** Agents and their view of a workspace. */
export const provideAi = (): Provider => [
  provideWorkspaceView(WorkspaceView.Agents, () =>
    import('./panel/agents-panel.component.ts').then((module) => module.AgentsPanelComponent),
  ),
];
