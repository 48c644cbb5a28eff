import { host } from '../system/host.ts';

const onMac = (): boolean => host().boot.platform === 'darwin';

/** Command on a Mac, Control elsewhere. */
export const hasPlatformModifier = (event: MouseEvent | KeyboardEvent): boolean =>
  onMac() ? event.metaKey : event.ctrlKey;

/**
 * The key of a shortcut, as a keyboard from the United States names its place. What counts is the letter on the key: on a
 * French keyboard A lies where others have Q. Only a keyboard without Latin letters goes by the place.
 */
export const shortcutKey = ({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string =>
  /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : code;

/** A click that asks for a menu. */
export const isSecondaryClick = (event: MouseEvent): boolean => event.button !== 0 || (onMac() && event.ctrlKey);
