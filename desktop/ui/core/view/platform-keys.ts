import { host } from '../system/host.ts';

const onMac = (): boolean => host().boot.platform === 'darwin';

/** Command on a Mac, Control elsewhere. */
export const hasPlatformModifier = (event: MouseEvent | KeyboardEvent): boolean =>
  onMac() ? event.metaKey : event.ctrlKey;

/** A click that asks for a menu. */
export const isSecondaryClick = (event: MouseEvent): boolean => event.button !== 0 || (onMac() && event.ctrlKey);
