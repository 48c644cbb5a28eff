import type { Provider } from '@angular/core';

/** The commands of experiments, and their view of a workspace. */
export const provideExperiments = (): Provider => [];
