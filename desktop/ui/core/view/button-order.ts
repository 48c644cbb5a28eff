import { host } from '../system/host.ts';

export const isWindowsPlatform = (): boolean => host().boot.platform.startsWith('win');

/** Where a group of dialog buttons stands: the confirming ones come first on Windows, last elsewhere. */
export function getButtonOrder(group: 'ok' | 'cancel'): number {
  return (group === 'ok') === isWindowsPlatform() ? 1 : 2;
}
