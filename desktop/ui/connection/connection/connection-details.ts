import { ConnectionState } from '../../core/index.ts';

/** The back end's own name for a failure. */
export interface ErrorName {
  category: string;
  code: number;
}

/** What is known of one workspace's connection. */
export class ConnectionDetails {
  private readonly clientWorkdir: string;
  private connectionState: ConnectionState = ConnectionState.NotConnected;
  private xqport = '';
  private xqclient = '';
  private xquser = '';
  private xqconfigFile = '';
  private lastErrorMessage: string | undefined;
  private lastError: ErrorName | undefined;

  constructor(clientWorkdir: string) {
    this.clientWorkdir = clientWorkdir;
  }

  getClientWorkdir(): string {
    return this.clientWorkdir;
  }
  getConnectionState(): ConnectionState {
    return this.connectionState;
  }
  getXQPort(): string {
    return this.xqport;
  }
  getXQClient(): string {
    return this.xqclient;
  }
  getXQUser(): string {
    return this.xquser;
  }
  /** The XQCONFIG file that the other values came from. */
  getXQConfigFile(): string {
    return this.xqconfigFile;
  }
  /** The text of a failure that the back end has no name for. */
  getLastErrorMessage(): string | undefined {
    return this.lastErrorMessage;
  }
  getLastError(): ErrorName | undefined {
    return this.lastError;
  }

  setConnectionState(state: ConnectionState): this {
    this.connectionState = state;
    return this;
  }
  setXQEnvs(xqport: string, xqclient: string, xquser: string, xqconfigFile: string): void {
    Object.assign(this, { xqport, xqclient, xquser, xqconfigFile });
  }
  setLastErrorMessage(message: string | undefined): this {
    this.lastErrorMessage = message;
    return this;
  }
  setLastError(error: ErrorName | undefined): this {
    this.lastError = error;
    return this;
  }

  clone(): ConnectionDetails {
    return Object.assign(new ConnectionDetails(this.clientWorkdir), this);
  }
}
