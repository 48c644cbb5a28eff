import type { Provider } from '@angular/core';
import { provideStateContributor } from '../core/index.ts';
import { XQFilesStateContributor } from './xq-files-state.ts';

/** What the window remembers of each workspace's server. */
export const provideServerData = (): Provider => provideStateContributor(XQFilesStateContributor);
