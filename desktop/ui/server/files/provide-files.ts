import type { Provider } from '@angular/core';
import { provideCommandContributor } from '../../core/index.ts';
import { provideFileBrowserSource } from '../../widgets/index.ts';
import { XQFilesUIFlowService } from './files-ui-flow.service.ts';
import { ServerFileSource } from './server-file-source.ts';

/** Claiming, locking and opening files. */
export const provideFiles = (): Provider => [
  provideCommandContributor(XQFilesUIFlowService),
  provideFileBrowserSource(ServerFileSource),
];
