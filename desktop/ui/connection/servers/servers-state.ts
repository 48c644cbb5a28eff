import { inject, Injectable } from '@angular/core';
import { connectionStateName, isAuthenticated } from '../connection-state.ts';
import type { StateContributor, StateFields } from '../../core/index.ts';
import { ConsolidatedServerService } from './consolidated-server.service.ts';

const MOST_CLIENTS = 50;

/** Every server and user that the window knows, whatever workspace is open. */
@Injectable({ providedIn: 'root' })
export class ServersStateContributor implements StateContributor {
  private readonly consolidatedServers = inject(ConsolidatedServerService);

  readonly stateKey = 'app.servers';
  readonly stateDescription =
    'Every known server and user, whether they are signed in, and the client workspaces found there. Not tied to a workspace.';
  readonly stateFields: StateFields<ServersStateContributor> = {
    servers: {
      type: 'array',
      doc: 'One entry per server: {xqport, hidden (dismissed by the user), users: [{xquser, state, authenticated}], clientCount}.',
    },
    authenticated: { type: 'array', doc: 'Every signed-in pair as "user@server".' },
    serverCount: { type: 'number', doc: 'Number of known servers.' },
    clients: { type: 'array', doc: 'Known client workspaces, the first 50: {name, server, root (local folder)}.' },
    clientCount: { type: 'number', doc: 'Number of all known client workspaces.' },
    clientsOmittedFromState: { type: 'number', doc: 'How many of them are missing from `clients`.' },
  };

  getStateSnapshot() {
    const known = this.consolidatedServers;
    const visible = new Set(known.GetVisibleServers());
    const pairs = known.getConnectionDetailsByServer();
    const clients = known.getClientsByServer();
    const servers = known.GetServers().map((xqport) => ({
      xqport,
      hidden: !visible.has(xqport),
      users: (pairs.get(xqport) ?? []).map(({ user, connection }) => ({
        xquser: user,
        state: connectionStateName(connection),
        authenticated: isAuthenticated(connection),
      })),
      clientCount: clients.get(xqport)?.length ?? 0,
    }));
    const allClients = [...clients.values()].flat();
    return {
      servers,
      authenticated: servers.flatMap(({ xqport, users }) =>
        users.filter((user) => user.authenticated).map(({ xquser }) => `${xquser}@${xqport}`),
      ),
      serverCount: servers.length,
      clients: allClients
        .slice(0, MOST_CLIENTS)
        .map(({ client, server }) => ({ name: client.getClient(), server, root: client.getRoot() })),
      clientCount: allClients.length,
      clientsOmittedFromState: Math.max(0, allClients.length - MOST_CLIENTS),
    };
  }
}
