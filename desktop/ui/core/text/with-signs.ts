/**
 * Shows the signs that turn the direction of the letters after them, by their numbers: with them one name could read as
 * another. Those that Arabic and Hebrew names need turn nothing but blanks and the like, and stay.
 */
export const withSigns = (text: string): string =>
  text.replace(/[\u202A-\u202E\u2066-\u2069]/g, (sign) => `[U+${sign.charCodeAt(0).toString(16).toUpperCase()}]`);
