import type { Provider } from '@angular/core';
import { provideFileBrowserSource } from '../../widgets/index.ts';
import { ServerFileSource } from './server-file-source.ts';

/** Claiming, locking and opening files. */
export const provideFiles = (): Provider => [provideFileBrowserSource(ServerFileSource)];
