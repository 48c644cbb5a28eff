import type { Provider } from '@angular/core';

/** Bringing files and workspaces up to date. */
export const provideSync = (): Provider => [];
