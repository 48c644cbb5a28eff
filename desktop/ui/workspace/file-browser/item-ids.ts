import { toHexString } from '../../core/index.ts';

/** Tells items apart in the page. It is made of the path, so that it stays with the item. */
export const getUniqueItemId = (abspath: string): string => toHexString(abspath);

export const elementIdOf = (itemId: string): string => `id-orvik-changeview-item-${itemId}`;
