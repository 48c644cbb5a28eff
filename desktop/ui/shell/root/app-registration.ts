import type { EnvironmentProviders, Provider } from '@angular/core';
import {
  AppViewUIFlowService,
  ConnectionSource,
  DiskNavigationService,
  HistoryStateContributor,
  KnownServersSource,
  LocalStoreSource,
  ServerFilesSource,
  StatusStateContributor,
  VersionViewSelection,
  provideCommandContributor,
  provideStateContributor,
} from '../../core/index.ts';
import { ConnectionStateContributor, ServersStateContributor } from '../../connection/index.ts';
import { WorkspaceStateContributor } from '../../versions/index.ts';
import { XQFilesStateContributor } from '../../server-data/index.ts';
import { ConnectionService, ConsolidatedServerService, LoginUIFlowService } from '../../connection/index.ts';
import { DiffState, DiffUIFlowService } from '../../compare/index.ts';
import { CreateWorkspaceState, CreateWorkspaceUIFlowService } from '../../create-workspace/index.ts';
import { ExchangesService, FilesService } from '../../server-data/index.ts';
import { EnvInspectorUIFlowService } from '../dialogs/env-inspector-ui-flow.service.ts';
import {
  ExchangesSource,
  OvkWorkspaceService,
  OvkWorkspaceUIFlowService,
  VersionViewStateService,
} from '../../versions/index.ts';
import { CreateWorkspaceFlow, WorkspaceListing } from '../../widgets/index.ts';

/**
 * Every service that brings commands or shows state, in the order in which calling programs list them.
 * An area adds its own at their place:
 * commands: local versions, navigation, server files, opening files, sync, changelists, submit, reconcile, view,
 * environment, sign-in, diff, streams, experiments;
 * state: navigation, status, server files, workspace, history, connection, servers, new workspace, diff.
 */
export const appRegistration: (Provider | EnvironmentProviders)[] = [
  provideCommandContributor(OvkWorkspaceUIFlowService),
  provideCommandContributor(DiskNavigationService),
  provideCommandContributor(AppViewUIFlowService),
  provideCommandContributor(EnvInspectorUIFlowService),
  provideCommandContributor(LoginUIFlowService),
  provideCommandContributor(DiffUIFlowService),

  provideStateContributor(DiskNavigationService),
  provideStateContributor(StatusStateContributor),
  provideStateContributor(XQFilesStateContributor),
  provideStateContributor(WorkspaceStateContributor),
  provideStateContributor(HistoryStateContributor),
  provideStateContributor(ConnectionStateContributor),
  provideStateContributor(ServersStateContributor),
  provideStateContributor(CreateWorkspaceState),
  provideStateContributor(DiffState),

  { provide: CreateWorkspaceFlow, useExisting: CreateWorkspaceUIFlowService },
  { provide: ConnectionSource, useExisting: ConnectionService },
  { provide: KnownServersSource, useExisting: ConsolidatedServerService },
  { provide: ServerFilesSource, useExisting: FilesService },
  { provide: ExchangesSource, useExisting: ExchangesService },
  { provide: LocalStoreSource, useExisting: OvkWorkspaceService },
  { provide: WorkspaceListing, useExisting: OvkWorkspaceService },
  { provide: VersionViewSelection, useExisting: VersionViewStateService },
];
