// What the screen asks of a workspace's server. The classes answer for a workspace without one; the areas that
// speak with servers extend them and provide their own in their place.
import { Injectable } from '@angular/core';
import { NEVER, type Observable } from 'rxjs';
import type { ConnectionState, WorkdirValue } from '../core/index.ts';
import type {
  ProtoCmdDescribeInfo,
  ProtoCmdSync,
  ProtoXQFstatResponse,
  ProtoXQWhereResponse,
} from '../schema/index.ts';

type News<T> = Observable<WorkdirValue<T>>;

export interface ConnectionDetails {
  getConnectionState(): ConnectionState;
  getXQPort(): string;
  getXQUser(): string;
  getXQClient(): string;
  getLastErrorMessage(): string | undefined;
}

@Injectable({ providedIn: 'root' })
export class ConnectionService {
  readonly onConnectionChange$: News<ConnectionDetails> = NEVER;
  readonly onLoadInfo$: News<ProtoCmdDescribeInfo> = NEVER;

  getConnectionDetails(_workdir: string): WorkdirValue<ConnectionDetails> | null {
    return null;
  }
  getInfo(_workdir: string): WorkdirValue<ProtoCmdDescribeInfo> | null {
    return null;
  }
  /** Connects anew with `force`; otherwise joins an attempt that runs. Every outcome is told as a change. */
  async initConnection(_workdir: string, _force = false): Promise<unknown> {
    return undefined;
  }
  async requestInfo(_workdir: string): Promise<void> {}
}

/** What the server knows of the files of each workspace, as far as it was asked. */
@Injectable({ providedIn: 'root' })
export class FilesService {
  readonly onLoadFiles$: News<unknown> = NEVER;
  readonly onLoadDirs$: News<unknown> = NEVER;
  readonly onClear$: Observable<string> = NEVER;

  /** By path from the workspace's root. */
  getFiles(_workdir: string): ReadonlyMap<string, ProtoXQFstatResponse> | null {
    return null;
  }
  /** The folders in a folder, by the path of that; "." is the workspace's root. */
  getDirs(_workdir: string): ReadonlyMap<string, readonly ProtoXQWhereResponse[]> | null {
    return null;
  }
}

/** Files that wait for a resolve on the server. */
@Injectable({ providedIn: 'root' })
export class ConflictsService {
  async requestConflicts(_workdir: string): Promise<void> {}
}

/** The changelists of the server, pending and submitted. */
@Injectable({ providedIn: 'root' })
export class ChangelistsService {
  async requestSubmittedChangelists(_workdir: string): Promise<void> {}
  async requestPendingChangelists(_workdir: string): Promise<void> {}
}

/** Which local versions came from a changelist or went into one. */
@Injectable({ providedIn: 'root' })
export class ExchangesService {
  async loadExchanges(_workdir: string): Promise<void> {}
}

/** What syncing to the newest changelist would bring. */
export interface SyncPreview {
  getCanSync(): boolean;
  getSync(): ProtoCmdSync | undefined;
}

@Injectable({ providedIn: 'root' })
export class XQSyncService {
  readonly onLoadSyncPreview$: News<SyncPreview> = NEVER;

  getSyncPreview(_workdir: string): WorkdirValue<SyncPreview> | null {
    return null;
  }
  async requestSyncPreview(_workdir: string): Promise<void> {}
}
