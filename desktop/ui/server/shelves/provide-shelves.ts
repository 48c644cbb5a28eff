import type { Provider } from '@angular/core';

/** Work that is parked on the server, and its view of a workspace. */
export const provideShelves = (): Provider => [];
