import type { BrowserItem } from '../../widgets/index.ts';

/** Puts items in their order: by name, as the user's language sorts them. */
export const compareByName = (a: BrowserItem, b: BrowserItem): number =>
  a.stats.basename.localeCompare(b.stats.basename);

export function filterItemsForSearch(items: readonly BrowserItem[], text: string): readonly BrowserItem[] {
  if (!text) return items;
  const wanted = text.toLowerCase();
  return items.filter(({ stats }) => stats.basename.toLowerCase().includes(wanted));
}

/** What the list shows only, by the user's choice. */
export interface ItemFilters {
  text: string;
  changed: boolean;
  ignored: boolean;
  /** What a filter of another area says of an empty list; empty while none is on. */
  other: string;
}

/** Says why nothing is listed. */
export function emptyListText({ text, changed, ignored, other }: ItemFilters): string {
  if (text) return `No items match filter "${text}"`;
  if (changed) return 'No items changed';
  return ignored ? 'No items ignored' : other || 'Directory empty';
}
