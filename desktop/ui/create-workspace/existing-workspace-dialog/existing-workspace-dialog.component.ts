import { Component, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { MAT_DIALOG_DATA, type MatDialog, MatDialogRef } from '@angular/material/dialog';
import { errorToMessage, OrvikError } from '../../backend/index.ts';
import { ConsolidatedServerService, XQClientService } from '../../connection/index.ts';
import {
  AppButtonComponent,
  ChoiceFieldComponent,
  type ChoiceLook,
  ConnectionState,
  DialogFrameComponent,
  fileExistsSync,
  host,
  joinPath,
  openDialog,
  ownFolder,
  parentPath,
  toNativePath,
} from '../../core/index.ts';
import type { ProtoXQClientsResponse } from '../../schema/index.ts';
import { isClassic } from '../client-at-location.ts';
import { createButtonLabel } from '../create-button-label.ts';
import {
  type CreateWorkspaceDialogData,
  type CreateWorkspaceDialogResult,
  CreateWorkspaceField,
  CreateWorkspaceMode,
  CreateWorkspaceResultKind,
  type CreateWorkspaceSession,
} from '../create-workspace-model.ts';
import { validateCreateWorkspaceSession } from '../create-workspace-validation.ts';
import { ClientNoticeComponent } from '../dialog-parts/client-notice.component.ts';
import { ConnectionLineComponent } from '../dialog-parts/connection-line.component.ts';
import { depotStream } from '../dialog-parts/depot-icons.ts';
import { type DialogProblem, ErrorBannerComponent } from '../dialog-parts/error-banner.component.ts';
import { PathPreviewComponent } from '../dialog-parts/path-preview.component.ts';
import { clientsToOffer, entryOf, type ExistingClientEntry } from './client-list.ts';

/** Offers the client workspaces of a user on this machine, to work with them here. */
@Component({
  selector: 'app-existing-workspace-dialog',
  imports: [
    AppButtonComponent,
    ChoiceFieldComponent,
    ClientNoticeComponent,
    ConnectionLineComponent,
    DialogFrameComponent,
    ErrorBannerComponent,
    PathPreviewComponent,
  ],
  templateUrl: './existing-workspace-dialog.component.html',
  styles: `
    /* The dialog keeps its height when a client is chosen. */
    orvik-client-notice {
      display: block;
      min-height: 34px;
    }
  `,
})
export class ExistingWorkspaceDialogComponent {
  private readonly data = inject<CreateWorkspaceDialogData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, CreateWorkspaceDialogResult>>(MatDialogRef);
  private readonly consolidatedServerService = inject(ConsolidatedServerService);
  private readonly xqClientService = inject(XQClientService);

  protected readonly xqport = this.data.xqport ?? '';
  protected readonly xquser = this.data.xquser ?? '';
  protected readonly depotStream = depotStream;
  /** Whoever comes from the folder of a client has chosen already. */
  protected readonly isLocalClientEditable = this.data.clientName === undefined;
  /** Where a client without a folder gets one. */
  protected readonly parentFolder = signal(this.data.workdir ? parentPath(this.data.workdir) : ownFolder());
  protected readonly problem = signal<DialogProblem | undefined>(
    this.data.errorMessage ? { message: this.data.errorMessage } : undefined,
  );
  protected readonly loadingXQClients = signal(false);
  protected readonly isListOpen = signal(false);
  protected readonly currentXQClient = signal<ExistingClientEntry | undefined>(undefined);
  private readonly entries = signal<readonly ExistingClientEntry[]>([]);
  private readonly typed = signal('');

  protected readonly currentXQClientLabel = computed(() => this.currentXQClient()?.name ?? this.typed());
  protected readonly filteredXQClients = computed(() => {
    // The list of somebody who has chosen shows what else there is.
    const text = this.currentXQClient() ? '' : this.typed().toLowerCase();
    return this.entries()
      .map(({ name }) => name)
      .filter((name) => name.toLowerCase().startsWith(text));
  });
  protected readonly isRootless = computed(() => this.currentXQClient()?.rootdir === '');
  private readonly root = computed(() => {
    const client = this.currentXQClient();
    return client && (client.rootdir || (this.parentFolder() && joinPath(this.parentFolder(), client.name)));
  });
  protected readonly isNewOrvikWorkspace = computed(() => {
    const rootdir = this.currentXQClient()?.rootdir;
    return !rootdir || !fileExistsSync(joinPath(rootdir, '.orvik'));
  });
  protected readonly path = computed(() => {
    if (!this.currentXQClient()) return 'Pick a XQ Workspace';
    if (!this.root()) return 'No root directory set for this workspace (pick one)';
    return toNativePath(this.root()!) + (this.isRootless() ? ' (will be created)' : '');
  });
  protected readonly clientInfo = computed(() => {
    const client = this.currentXQClient();
    return client ? `Connected to workspace '${client.name}'.` : '';
  });
  protected readonly label = computed(() =>
    createButtonLabel(this.isNewOrvikWorkspace(), this.currentXQClient() !== undefined),
  );

  constructor() {
    this.consolidatedServerService.onUpdateClientList$
      .pipe(takeUntilDestroyed())
      .subscribe(() => void this.refreshClients());
    void this.consolidatedServerService
      .requestConnectionState(this.xqport, this.xquser, true)
      .finally(() => this.refreshClients());
    this.consolidatedServerService.discoverSilently().catch(() => undefined);
  }

  protected readonly lookOf = (name: string): ChoiceLook => {
    const rootdir = this.entries().find((entry) => entry.name === name)?.rootdir ?? '';
    return { id: `upgrade-xqclient-client-${name}`, icon: depotStream, detail: `— ${toNativePath(rootdir)}` };
  };

  protected typeClient(text: string): void {
    this.typed.set(text);
    this.currentXQClient.set(undefined);
    const [only, ...others] = this.filteredXQClients();
    if (only === text && !others.length) this.currentXQClient.set(this.entryNamed(text));
    this.isListOpen.set(true);
  }

  protected selectXQClient(name: string): void {
    this.currentXQClient.set(this.entryNamed(name));
    this.isListOpen.set(false);
  }

  protected completeXQClient(): void {
    const [first] = this.filteredXQClients();
    if (first !== undefined) this.selectXQClient(this.currentXQClient()?.name ?? first);
  }

  protected onCreate(): void {
    const [client, rootdir] = [this.currentXQClient(), this.root()];
    if (!this.xqport || !this.xquser || !client || !rootdir) return;
    const session: CreateWorkspaceSession = {
      mode: CreateWorkspaceMode.Existing,
      isNewOrvikWorkspace: this.isNewOrvikWorkspace(),
      hasClientAtLocation: true,
      isClassicDepotClient: isClassic(client.stream),
      name: client.name.trim(),
      parentDir: this.parentFolder(),
      includeNameInPath: true,
      connection: {
        xqport: this.xqport,
        xquser: this.xquser,
        connectionState: ConnectionState.ConnectedAndAuthenticated,
      },
      rootdir: toNativePath(rootdir),
      streamName: client.stream,
      clientName: client.name,
      createRoot: this.isRootless(),
    };
    const isThere = !session.isNewOrvikWorkspace;
    const error = isThere ? undefined : validateCreateWorkspaceSession(session);
    this.problem.set(error && { message: error.message, isAboutNames: error.field === CreateWorkspaceField.Name });
    const kind = isThere ? CreateWorkspaceResultKind.Adopt : CreateWorkspaceResultKind.Create;
    if (!error) this.dialogRef.close({ kind, session });
  }

  protected goBack(): void {
    this.dialogRef.close({ kind: CreateWorkspaceResultKind.Back });
  }

  protected dismiss(): void {
    this.dialogRef.close();
  }

  private entryNamed(name: string): ExistingClientEntry | undefined {
    return this.entries().find((entry) => entry.name === name);
  }

  /** What is announced while this runs comes with the next news. */
  private async refreshClients(): Promise<void> {
    const { xqport, xquser } = this;
    if (this.loadingXQClients() || !xqport || !xquser) return;
    this.loadingXQClients.set(true);
    const discovered = this.consolidatedServerService.getClients(xqport);
    const preset = discovered.find(({ client }) => client.getClient() === this.data.clientName);
    if (preset) this.currentXQClient.set(entryOf(preset.client, xqport, xquser));
    const listed = await this.listClients();
    if (listed) this.entries.set(clientsToOffer(xqport, xquser, discovered, listed));
    this.loadingXQClients.set(false);
  }

  /** Nothing when the person would rather not sign in. */
  private async listClients(): Promise<ProtoXQClientsResponse[] | undefined> {
    const { xqport, xquser } = this;
    try {
      const mine = { exists: false, username: xquser, hostname: host().boot.hostname };
      return await this.xqClientService.listClients({ workdir: '~', xqport, xquser }, mine);
    } catch (error) {
      if (error instanceof OrvikError && error.cancelledRemedy) {
        this.goBack();
        return undefined;
      }
      this.problem.set({ message: errorToMessage(error) });
      return [];
    }
  }
}

/** Resolves with nothing when the dialog was dismissed. */
export function openExistingWorkspaceDialog(
  dialog: MatDialog,
  data: CreateWorkspaceDialogData,
): Promise<CreateWorkspaceDialogResult | undefined> {
  return openDialog(dialog, ExistingWorkspaceDialogComponent, data, {
    autoFocus: '#id-orvik-existingxq-clickable-client-input, #id-orvik-existingxq-clickable-create button',
  });
}
