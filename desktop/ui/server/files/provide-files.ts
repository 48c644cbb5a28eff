import type { Provider } from '@angular/core';

/** Claiming, locking and opening files. */
export const provideFiles = (): Provider => [];
