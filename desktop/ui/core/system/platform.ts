import { host } from './host.ts';

export function isWindowsPlatform(): boolean {
  return host().boot.platform.startsWith('win');
}

/** Where a group of dialog buttons stands: confirming buttons come first on Windows and last elsewhere. */
export function getButtonOrder(group: 'ok' | 'cancel'): 1 | 2 {
  return (group === 'ok') === isWindowsPlatform() ? 1 : 2;
}

/** An alert for developers; people with an installed program never see it. */
export function devAlert(text: string): void {
  if (!host().boot.packaged) alert(text);
}
