/** A time as servers tell it: whole seconds since 1970, as text. */
export const seconds = (milliseconds: number): string => `${Math.floor(milliseconds / 1000)}`;
