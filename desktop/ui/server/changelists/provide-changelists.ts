import type { Provider } from '@angular/core';

/** Changelists, pending and submitted, and their view of a workspace. */
export const provideChangelists = (): Provider => [];
