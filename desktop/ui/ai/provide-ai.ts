import type { Provider } from '@angular/core';

/** Agents and their view of a workspace. */
export const provideAi = (): Provider => [];
