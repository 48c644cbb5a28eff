const svg = (paths: string): string =>
  `<svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">${paths}</svg>`;
const top = '<path d="M4 6c0 -1.7 3.6 -3 8 -3s8 1.3 8 3s-3.6 3 -8 3s-8 -1.3 -8 -3"/>';

/** A depot whose files belong to streams. */
export const depotStream = svg(
  `${top}<path d="M4 6v12c0 1.7 3.6 3 8 3"/><path d="M20 6v5"/><path d="M15 21v-6"/><path d="M15 18c3.5 0 5 -1 5 -3.5"/>`,
);
/** Any other depot. */
export const depotLocal = svg(`${top}<path d="M4 6v12c0 1.7 3.6 3 8 3s8 -1.3 8 -3v-12"/>`);
