import type { Provider } from '@angular/core';
import { provideCommandContributor } from '../../core/index.ts';
import { provideFileBrowserSource, provideItemMenuEntries } from '../../widgets/index.ts';
import { claimMenuEntries } from './claim-menu.ts';
import { FileOpenUIFlowService } from './file-open-ui-flow.service.ts';
import { XQFilesUIFlowService } from './files-ui-flow.service.ts';
import { ServerFileSource } from './server-file-source.ts';
import { syncMenuEntries } from './sync-menu.ts';

/** Claiming, locking and opening files. */
export const provideFiles = (): Provider => [
  provideCommandContributor(XQFilesUIFlowService),
  provideCommandContributor(FileOpenUIFlowService),
  provideFileBrowserSource(ServerFileSource),
  provideItemMenuEntries('sync', syncMenuEntries),
  provideItemMenuEntries('claims', claimMenuEntries),
];
