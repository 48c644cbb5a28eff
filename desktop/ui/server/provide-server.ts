import type { Provider } from '@angular/core';
import { provideChangelists } from './changelists/index.ts';
import { provideFiles } from './files/index.ts';
import { provideReconcile } from './reconcile/index.ts';
import { provideShelves } from './shelves/index.ts';
import { provideStreams } from './streams/index.ts';
import { provideSubmit } from './submit/index.ts';
import { provideSubmitted } from './submitted/index.ts';
import { provideSync } from './sync/index.ts';

/** Working with a server. Each folder brings its own. */
export const provideServer = (): Provider => [
  provideFiles(),
  provideSync(),
  provideChangelists(),
  provideSubmit(),
  provideSubmitted(),
  provideReconcile(),
  provideShelves(),
  provideStreams(),
];
