import type { Provider } from '@angular/core';

/** Streams, their flows and their view of a workspace. */
export const provideStreams = (): Provider => [];
