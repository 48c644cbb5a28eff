/** Items in the rows of a grid; a list is a grid with one column. */
export function inRows<T>(items: readonly T[], columns: number): T[][] {
  if (columns < 1) return [];
  return Array.from({ length: Math.ceil(items.length / columns) }, (_, row) =>
    items.slice(row * columns, (row + 1) * columns),
  );
}

/** Where a key leads from a place among `count` items, or nothing when the key isn't one for that. */
export function placeAfterKey(key: string, at: number, count: number, columns = 1): number | undefined {
  if (!count) return undefined;
  if (key === 'Home') return 0;
  if (key === 'End') return count - 1;
  const steps: Record<string, number> = {
    ArrowDown: columns,
    ArrowUp: -columns,
    ...(columns > 1 && { ArrowRight: 1, ArrowLeft: -1 }),
  };
  const step = steps[key];
  if (step === undefined) return undefined;
  if (at < 0) return 0;
  return at + step >= 0 && at + step < count ? at + step : at;
}
