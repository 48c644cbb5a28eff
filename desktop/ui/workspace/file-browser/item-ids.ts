import { toHexString } from '../../core/index.ts';
import type { BrowserItem } from '../../widgets/index.ts';

/** Tells items apart in the page. It is made of the path, so that it stays with the item. */
export const getUniqueItemId = (abspath: string): string => toHexString(abspath);

export const elementIdOf = (itemId: string): string => `id-orvik-changeview-item-${itemId}`;

/** Says which items are drawn anew: also one that has left the disk, as the name that it got may stand in its place. */
export const drawingKeyOf = ({ stats, hasDiskData }: BrowserItem): string =>
  hasDiskData ? stats.abspath : `${stats.abspath}\0`;
