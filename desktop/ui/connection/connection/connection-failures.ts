import { ErrorCategory, ErrorCodeConnection, errorToMessage, OrvikError } from '../../backend/index.ts';
import { ConnectionState } from '../../core/index.ts';
import type { ConnectionDetails } from './connection-details.ts';

const {
  ErrorCodeConnection_ClientNotInWorkspace,
  ErrorCodeConnection_NoClientAtWorkspace,
  ErrorCodeConnection_RequireXQCharset,
  ErrorCodeConnection_ServerNotUnicodeEnabled,
} = ErrorCodeConnection;

const clientStates: Readonly<Record<number, ConnectionState>> = {
  [ErrorCodeConnection_ClientNotInWorkspace]: ConnectionState.ConnectedToDifferentWorkspace,
  [ErrorCodeConnection_NoClientAtWorkspace]: ConnectionState.NoClient,
};

/** What a failure says of the state while a connection is made; nothing where the state stays as it was reached. */
const statesWhileConnecting: Readonly<Record<number, ConnectionState>> = {
  ...clientStates,
  [ErrorCodeConnection_RequireXQCharset]: ConnectionState.Connected,
  [ErrorCodeConnection_ServerNotUnicodeEnabled]: ConnectionState.Connected,
};

/** Keeps why a connection couldn't be made whole, and how far it came. */
export function recordFailure(details: ConnectionDetails, error: unknown): void {
  if (!(error instanceof OrvikError)) {
    details.setLastErrorMessage(errorToMessage(error));
    return;
  }
  const { category = '', code = -1 } = error;
  details.setLastError({ category, code });
  if (category === ErrorCategory.Auth) details.setConnectionState(ConnectionState.Connected);
  if (category !== ErrorCategory.Connection) return;
  details.setConnectionState(statesWhileConnecting[code] ?? details.getConnectionState());
}

/** The state that a failed server command tells of; nothing when it has nothing to do with the connection. */
export function stateAfterFailure({ category, code = -1 }: OrvikError): ConnectionState | undefined {
  if (category === ErrorCategory.Auth) return ConnectionState.Connected;
  if (category !== ErrorCategory.Connection) return undefined;
  return clientStates[code] ?? ConnectionState.NotConnected;
}
