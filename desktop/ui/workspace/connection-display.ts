import { ConnectionState } from '../core/index.ts';

/** A workspace's connection, as its toolbar shows it. */
export interface ConnectionFacts {
  state: ConnectionState;
  errorMessage: string | undefined;
  client: string;
  user: string;
  port: string;
  stream: string;
  /** Whether the folder belongs to a client workspace of a server. */
  isXQWorkspace: boolean;
}

/** The texts of the connection, in their order. Client and stream are known for sure only when signed in. */
export function connectionTexts({ state, isXQWorkspace, client, user, port }: ConnectionFacts): string[] {
  const signedIn = state === ConnectionState.ConnectedAndAuthenticated;
  return [signedIn ? client : '', ...(isXQWorkspace ? [user, port] : [])].filter(Boolean);
}

export function showLoginButton({ isXQWorkspace, state }: ConnectionFacts): boolean {
  return isXQWorkspace && state <= ConnectionState.Connected;
}

export function showXQStream({ stream, state }: ConnectionFacts): boolean {
  return stream !== '' && state === ConnectionState.ConnectedAndAuthenticated;
}

export function getConnectionIndicatorClass(state: ConnectionState): 'connected' | 'limited' | 'disconnected' {
  if (state === ConnectionState.ConnectedAndAuthenticated) return 'connected';
  return state === ConnectionState.NotConnected ? 'disconnected' : 'limited';
}

const statusTexts: Readonly<Record<ConnectionState, string>> = {
  [ConnectionState.NotConnected]: 'Not connected to a Ravelint XQ Server',
  [ConnectionState.Connected]: 'Signed out',
  [ConnectionState.ConnectedAndAuthenticated]: 'Connected',
  [ConnectionState.ConnectedToDifferentWorkspace]: 'Not connected to a Ravelint XQ depot',
  [ConnectionState.NoClient]: 'Not connected to a Ravelint XQ depot',
};

export function getStatusTooltip({ state, errorMessage }: ConnectionFacts): string {
  return errorMessage || statusTexts[state];
}
