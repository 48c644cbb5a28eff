// What the states show of higher areas. Each area provides its own service under these; until then there is
// no server and no workspace loaded, and the states say so.
import type { Observable } from 'rxjs';
import type { ProtoCmdDescribeInfo, ProtoStatusItem, ProtoXQFstatResponse } from '../../schema/index.ts';
import type { VersionReference, VersionSummary } from '../../backend/index.ts';
import type { ConnectionState } from '../prefs/app-constants.ts';
import type { WorkdirValue } from '../workdir-value.ts';

/** The connection of each workspace, as far as the window knows it. */
export abstract class ConnectionSource {
  abstract getConnectionDetails(workdir: string): WorkdirValue<{
    getConnectionState(): ConnectionState;
    getXQPort(): string;
    getXQUser(): string;
    getXQClient(): string;
    getXQConfigFile(): string;
    getLastError(): { category: string; code: number } | undefined;
    getLastErrorMessage(): string | undefined;
  }> | null;
  /** What the server last said of itself and of the workspace's client. */
  abstract getInfo(workdir: string): WorkdirValue<ProtoCmdDescribeInfo> | null;
}

/** The servers, users and client workspaces that the window has heard of. */
export abstract class KnownServersSource {
  abstract GetServers(): readonly string[];
  /** Those that the user has not dismissed. */
  abstract GetVisibleServers(): readonly string[];
  abstract getConnectionDetailsByServer(): ReadonlyMap<
    string,
    readonly { connection: ConnectionState; user: string }[]
  >;
  abstract getClientsByServer(): ReadonlyMap<
    string,
    readonly { client: { getClient(): string; getRoot(): string }; server: string }[]
  >;
}

/** What has been fetched of each workspace's files on the server. */
export abstract class ServerFilesSource {
  abstract getFiles(workdir: string): ReadonlyMap<string, ProtoXQFstatResponse> | null;
  abstract getOpenFiles(workdir: string): ReadonlyMap<string, ProtoXQFstatResponse> | null;
  abstract getDirs(workdir: string): ReadonlyMap<string, unknown> | null;
}

/** Each workspace's local versions and last status scan, and what runs on them. */
export abstract class LocalStoreSource {
  /** One value for every store that was loaded, holding the failure when there was one. */
  abstract readonly onFinishRepoLoad$: Observable<WorkdirValue<unknown>>;
  abstract isLoaded(workdir: string): boolean;
  abstract getName(workdir: string): string | null;
  abstract getCommondir(workdir: string): string | null;
  abstract getHead(workdir: string): { hash: string; target: string; isDetached: boolean } | null;
  abstract getVersions(workdir: string): readonly VersionSummary[];
  abstract getReferences(workdir: string): readonly VersionReference[];
  abstract getStatusItems(workdir: string): ReadonlyMap<string, ProtoStatusItem>;
  abstract loadingRepo(workdir: string): boolean;
  abstract loadingStatus(workdir: string): boolean;
  abstract isStageRunning(workdir: string): boolean;
  abstract isCreateVersionRunning(workdir: string): boolean;
  abstract isRestoreVersionRunning(workdir: string): boolean;
  abstract isDeleteVersionRunning(workdir: string): boolean;
  abstract isSquashVersionRunning(workdir: string): boolean;
}
