/** The product's mark, as an icon among the others. */
export const orvikMark =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2.4" stroke-linecap="round" stroke-linejoin="round"><circle cx="12" cy="12" r="8"/><path d="M12 4v5.5M17.6 17.7l-3.4-3.3"/><circle cx="12" cy="12" r="1.6" fill="currentColor" stroke="none"/></svg>';
