import { canonicalPath } from '../../core/index.ts';
import type { ProtoXQClientsResponse } from '../../schema/index.ts';

/** A client workspace, and the server on which it was found. */
export interface DiscoveredClient {
  client: ProtoXQClientsResponse;
  server: string;
}

export type ClientsByRoot = ReadonlyMap<string, readonly DiscoveredClient[]>;

function append<K, V>(lists: Map<K, V[]>, key: K, value: V): void {
  const list = lists.get(key);
  if (list) list.push(value);
  else lists.set(key, [value]);
}

/** The client workspaces on this machine, found by their folder or by their server. */
export class KnownClients {
  readonly byRoot = new Map<string, DiscoveredClient[]>();
  readonly byServer = new Map<string, DiscoveredClient[]>();

  /** Says whether that client was new. */
  add(found: DiscoveredClient): boolean {
    const { client, server } = found;
    const root = canonicalPath(client.getRoot());
    const isThis = (other: DiscoveredClient) =>
      other.server === server && other.client.getClient() === client.getClient();
    if (this.byRoot.get(root)?.some(isThis)) return false;
    append(this.byRoot, root, found);
    append(this.byServer, server, found);
    return true;
  }

  all(): DiscoveredClient[] {
    return [...this.byRoot.values()].flat();
  }
}
