import type { PageHost } from '../../../app/shared/bridge.ts';

declare global {
  /** Put there by the desktop shell before the page's first script runs. */
  var __pageHost: PageHost | undefined;
}

/** This page's road to its host. */
export function host(): PageHost {
  if (!globalThis.__pageHost) throw new Error('This page runs outside the desktop shell.');
  return globalThis.__pageHost;
}
