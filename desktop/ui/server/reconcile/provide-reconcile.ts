import type { Provider } from '@angular/core';

/** Finding what changed while nobody told the server. */
export const provideReconcile = (): Provider => [];
