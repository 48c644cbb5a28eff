import { hostChannel } from '../system/host-bridge.ts';

/** Opens a further window on a route such as "/settings". */
export function openInNewWindow(route: string): Promise<void> {
  return hostChannel.invoke('create-new-window', `#${route}`);
}

export function openWorkspaceInNewWindow(folder: string): Promise<void> {
  return openInNewWindow(`/workspace?cwd=${encodeURIComponent(folder)}&forceReload=${Date.now()}`);
}
