import { inject, Injectable } from '@angular/core';
import { ConnectionState, DiskNavigationService, type StateContributor, type StateFields } from '../core/index.ts';
import { ConnectionService } from './connection/connection.service.ts';

const names: Readonly<Record<number, string>> = {
  [ConnectionState.NotConnected]: 'notConnected',
  [ConnectionState.Connected]: 'connected',
  [ConnectionState.ConnectedAndAuthenticated]: 'connectedAndAuthenticated',
  [ConnectionState.ConnectedToDifferentWorkspace]: 'connectedToDifferentWorkspace',
  [ConnectionState.NoClient]: 'noClient',
};

export function connectionStateName(state: ConnectionState | undefined): string {
  return (state !== undefined && names[state]) || 'unknown';
}

/** The later states are signed in too: what they lack is a client for the folder. */
export function isAuthenticated(state: ConnectionState | undefined): boolean {
  return state !== undefined && state >= ConnectionState.ConnectedAndAuthenticated;
}

/** What the window believes about the open workspace's connection. */
@Injectable({ providedIn: 'root' })
export class ConnectionStateContributor implements StateContributor {
  private readonly diskNavigationService = inject(DiskNavigationService);
  private readonly connectionService = inject(ConnectionService);

  readonly stateKey = 'app.connection';
  readonly stateDescription =
    "The application's own view of the active workspace's server connection. It is what the window acts on, not the truth: if in doubt, compare it with `orvik describe info`.";
  readonly stateFields: StateFields<ConnectionStateContributor> = {
    workdir: { type: 'string', doc: 'Root of the active workspace, empty outside a workspace.' },
    known: { type: 'boolean', doc: 'False until the first connection attempt for this workspace.' },
    state: {
      type: 'string',
      doc: "notConnected | connected | connectedAndAuthenticated | connectedToDifferentWorkspace | noClient | unknown. 'connected' covers an expired session and a character-set mismatch alike; lastErrorCode tells them apart.",
    },
    authenticated: { type: 'boolean', doc: 'Whether the user is signed in.' },
    xqport: { type: 'string', doc: "The workspace's server." },
    xquser: { type: 'string', doc: "The workspace's user." },
    xqclient: { type: 'string', doc: "The workspace's client." },
    xqconfigFile: { type: 'string', doc: 'The XQCONFIG file from which these values came.' },
    lastErrorCategory: { type: 'string|null', doc: 'Category of the last failed attempt.' },
    lastErrorCode: { type: 'number|null', doc: 'Code of the last failed attempt, within its category.' },
    lastErrorMessage: { type: 'string|null', doc: 'Message of the last failed attempt if it had no code.' },
  };

  getStateSnapshot() {
    const workdir = this.diskNavigationService.getCurrentNavigation().workspacePath;
    const details = workdir ? this.connectionService.getConnectionDetails(workdir)?.getContents() : undefined;
    const state = details?.getConnectionState();
    const error = details?.getLastError();
    return {
      workdir,
      known: details !== undefined,
      state: connectionStateName(state),
      authenticated: isAuthenticated(state),
      xqport: details?.getXQPort() ?? '',
      xquser: details?.getXQUser() ?? '',
      xqclient: details?.getXQClient() ?? '',
      xqconfigFile: details?.getXQConfigFile() ?? '',
      lastErrorCategory: error?.category ?? null,
      lastErrorCode: error?.code ?? null,
      lastErrorMessage: details?.getLastErrorMessage() ?? null,
    };
  }
}
