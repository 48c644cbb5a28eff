import type { Provider } from '@angular/core';

/** Talking a changelist over. */
export const provideReview = (): Provider => [];
