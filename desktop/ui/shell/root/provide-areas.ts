import type { Provider } from '@angular/core';
import { provideAi } from '../../ai/index.ts';
import { provideCompare } from '../../compare/index.ts';
import { provideConnection } from '../../connection/index.ts';
import { provideCore } from '../../core/index.ts';
import { provideCreateWorkspace } from '../../create-workspace/index.ts';
import { provideServerData } from '../../server-data/index.ts';
import { provideServer } from '../../server/index.ts';
import { provideTelemetry } from '../../telemetry/index.ts';
import { provideVersions } from '../../versions/index.ts';
import { provideWidgets } from '../../widgets/index.ts';
import { provideShell } from '../provide-shell.ts';

/** What each area brings to a window: its commands, its states, its views, and what lower areas ask of it. */
export const provideAreas = (): Provider => [
  provideCore(),
  provideWidgets(),
  provideTelemetry(),
  provideConnection(),
  provideServerData(),
  provideVersions(),
  provideCreateWorkspace(),
  provideCompare(),
  provideServer(),
  provideAi(),
  provideShell(),
];
