import { inject, Injectable } from '@angular/core';
import { MatDialog } from '@angular/material/dialog';
import { errorToMessage } from '../backend/index.ts';
import { ConsolidatedServerService, XQClientService } from '../connection/index.ts';
import { OvkWorkspaceUIFlowService } from '../versions/index.ts';
import { openGenericModal } from '../widgets/index.ts';
import {
  CreateWorkspaceMode,
  type CreateWorkspaceSession,
  resolveSessionTargetPath,
} from './create-workspace-model.ts';

export type ClientCreationOutcome = { kind: 'created' } | { kind: 'cancelled' } | { kind: 'failed'; message: string };

/** Gives the folder of a new workspace its client on the server. */
@Injectable({ providedIn: 'root' })
export class ClientCreation {
  private readonly dialog = inject(MatDialog);
  private readonly xqClientService = inject(XQClientService);
  private readonly consolidatedServerService = inject(ConsolidatedServerService);
  private readonly ovkWorkspaceUIFlowService = inject(OvkWorkspaceUIFlowService);

  async createXQClient(session: CreateWorkspaceSession): Promise<ClientCreationOutcome> {
    if (!session.connection)
      return { kind: 'failed', message: 'Invalid configuration, expected XQ connection but not found.' };
    if (!session.isNewOrvikWorkspace && !(await this.confirmExistingFiles())) return { kind: 'cancelled' };
    const workdir = resolveSessionTargetPath(session);
    try {
      await this.connect(workdir, session, session.connection);
      await this.ovkWorkspaceUIFlowService.ignoreDir(workdir, '.orvik', true);
      await this.ovkWorkspaceUIFlowService.ignoreFile(workdir, '.xqconfig', true);
      return { kind: 'created' };
    } catch (error) {
      return { kind: 'failed', message: errorToMessage(error) };
    }
  }

  private async connect(
    workdir: string,
    session: CreateWorkspaceSession,
    { xqport, xquser }: { xqport: string; xquser: string },
  ): Promise<void> {
    const connection = { workdir, xqport, xquser };
    const name = session.name.trim();
    if (session.hasClientAtLocation && session.createRoot) {
      await this.xqClientService.createClient(connection, { name, setroot: true });
    } else if (session.hasClientAtLocation) {
      await this.xqClientService.createXQConfig(connection, session.clientName ?? name);
    } else {
      const { template, streamName: stream } = session;
      const settings = session.mode === CreateWorkspaceMode.Template ? { template } : { stream };
      await this.xqClientService.createClient(connection, { name, clobber: true, ...settings });
      void this.consolidatedServerService.discoverClients(xqport, xquser);
    }
  }

  private async confirmExistingFiles(): Promise<boolean> {
    const answer = await openGenericModal(this.dialog, {
      title: 'Files Exist',
      infoMessage: 'Files exist locally and on the server that may not be the same, are you sure?',
      actions: [{ id: 0, label: 'Proceed', buttonType: 'primary' }],
    });
    return answer?.proceed ?? false;
  }
}
