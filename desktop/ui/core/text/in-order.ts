/** Compares texts by the person's language. Its rules are loaded at the first use, which a window that opens would feel. */
function comparer(options?: Intl.CollatorOptions): (a: string, b: string) => number {
  let made: Intl.Collator | undefined;
  return (a, b) => (made ??= new Intl.Collator(undefined, options)).compare(a, b);
}

export const compareTexts = comparer();
/** Puts "sketch 9" before "sketch 10". */
export const compareNumbered = comparer({ numeric: true });
