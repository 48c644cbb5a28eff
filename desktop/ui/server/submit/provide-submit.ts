import type { Provider } from '@angular/core';

/** Sending a changelist to the server. */
export const provideSubmit = (): Provider => [];
