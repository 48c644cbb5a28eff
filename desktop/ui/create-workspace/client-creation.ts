import { inject, Injectable } from '@angular/core';
import { MatDialog } from '@angular/material/dialog';
import { errorToMessage } from '../backend/index.ts';
import { ConsolidatedServerService, type ServerUser, XQClientService } from '../connection/index.ts';
import { OvkWorkspaceUIFlowService } from '../versions/index.ts';
import { openGenericModal } from '../widgets/index.ts';
import {
  CreateWorkspaceMode,
  type CreateWorkspaceSession,
  resolveSessionTargetPath,
} from './create-workspace-model.ts';
import { findOtherOwner, freeClientName } from './moved-client.ts';

export type ClientCreationOutcome = { kind: 'created' } | { kind: 'cancelled' } | { kind: 'failed'; message: string };

/** Gives the folder of a new workspace its client on the server. */
@Injectable({ providedIn: 'root' })
export class ClientCreation {
  private readonly dialog = inject(MatDialog);
  private readonly xqClientService = inject(XQClientService);
  private readonly consolidatedServerService = inject(ConsolidatedServerService);
  private readonly ovkWorkspaceUIFlowService = inject(OvkWorkspaceUIFlowService);

  /** `isMeant` is for whoever began on the folder itself: they may have got a new name on the server. */
  async createXQClient(session: CreateWorkspaceSession, isMeant: boolean): Promise<ClientCreationOutcome> {
    if (!session.connection)
      return { kind: 'failed', message: 'Invalid configuration, expected XQ connection but not found.' };
    const workdir = resolveSessionTargetPath(session);
    try {
      const owner = await findOtherOwner(this.xqClientService, session.connection, workdir);
      if (owner && !isMeant) {
        const ways = 'Choose another name or place. If it is yours, right-click it and choose "Create Workspace...".';
        return { kind: 'failed', message: `This folder is a workspace of ${owner}. ${ways}` };
      }
      // A client that follows its folder finds there what it has.
      const isKnown = session.isNewOrvikWorkspace || session.createRoot;
      if ((owner || !isKnown) && !(await this.confirmExistingFiles(owner))) return { kind: 'cancelled' };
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
    { xqport, xquser }: ServerUser,
  ): Promise<void> {
    const connection = { workdir, xqport, xquser };
    const { hasClientAtLocation, createRoot, clientName = session.name.trim() } = session;
    if (hasClientAtLocation && !createRoot) {
      await this.xqClientService.createXQConfig(connection, clientName);
      return;
    }
    if (hasClientAtLocation) {
      await this.xqClientService.createClient(connection, { name: clientName, setroot: true });
    } else {
      const { template, streamName: stream, isNewOrvikWorkspace } = session;
      const settings = session.mode === CreateWorkspaceMode.Template ? { template } : { stream };
      const wanted = session.name.trim();
      // Whoever makes a new workspace can give it another name; one that is there already keeps its own.
      const name = isNewOrvikWorkspace
        ? wanted
        : await freeClientName(this.xqClientService, connection, wanted, workdir);
      await this.xqClientService.createClient(connection, { name, clobber: true, ...settings });
    }
    void this.consolidatedServerService.discoverClients(xqport, xquser);
  }

  private async confirmExistingFiles(owner: string): Promise<boolean> {
    const change = `This folder is a workspace of ${owner}. What they have not submitted will go on under your name.\n\n`;
    const answer = await openGenericModal(this.dialog, {
      title: 'Files Exist',
      infoMessage: `${owner ? change : ''}Files exist locally and on the server that may not be the same, are you sure?`,
      actions: [{ id: 0, label: 'Proceed', buttonType: 'primary' }],
      enterCancels: owner !== '',
    });
    return answer?.proceed ?? false;
  }
}
