import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, type MatDialog, MatDialogRef } from '@angular/material/dialog';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { errorToMessage, OrvikError } from '../../backend/index.ts';
import { XQClientService } from '../../connection/index.ts';
import {
  AppButtonComponent,
  ChoiceFieldComponent,
  type ChoiceLook,
  ConnectionState,
  DialogFrameComponent,
  fileExistsSync,
  joinPath,
  LoggerService,
  openDialog,
} from '../../core/index.ts';
import { sessionClient, watchClientAt } from '../client-at-location.ts';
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
import { PlaceFieldsComponent } from '../dialog-parts/place-fields.component.ts';
import { placeOnServer } from '../workspace-place.ts';
import { TemplateSearch } from './template-search.ts';

const GET_CLIENTS_LOGGER = 'get-clients-for-template-workspace';

/** Asks for a client workspace whose settings a new one takes over, and where that will be. */
@Component({
  selector: 'app-template-workspace-dialog',
  imports: [
    AppButtonComponent,
    ChoiceFieldComponent,
    ClientNoticeComponent,
    ConnectionLineComponent,
    DialogFrameComponent,
    ErrorBannerComponent,
    NgIcon,
    PlaceFieldsComponent,
  ],
  viewProviders: [provideIcons({ phosphorCircleNotch })],
  templateUrl: './template-workspace-dialog.component.html',
  styleUrl: '../dialog-parts/server-dialogs.css',
})
export class TemplateWorkspaceDialogComponent {
  private readonly data = inject<CreateWorkspaceDialogData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, CreateWorkspaceDialogResult>>(MatDialogRef);
  private readonly xqClientService = inject(XQClientService);
  private readonly logger = inject(LoggerService).getOrCreateLogger(GET_CLIENTS_LOGGER);

  protected readonly depotStream = depotStream;
  /** A folder that has local versions already stays where it is. */
  protected readonly isNewOrvikWorkspace = !this.data.workdir || !fileExistsSync(joinPath(this.data.workdir, '.orvik'));
  protected readonly place = placeOnServer(this.data.workdir);
  protected readonly atLocation = watchClientAt(this.place.target);
  protected readonly problem = signal<DialogProblem | undefined>(
    this.data.errorMessage ? { message: this.data.errorMessage } : undefined,
  );
  protected readonly search = new TemplateSearch(
    (filter) => this.listClients(filter),
    (error) => this.onSearchFailure(error),
  );

  protected readonly connection = computed(() =>
    this.atLocation.client()
      ? this.atLocation.connection()
      : { xqport: this.data.xqport ?? '', xquser: this.data.xquser ?? '' },
  );
  protected readonly label = computed(() =>
    createButtonLabel(this.isNewOrvikWorkspace, this.atLocation.client() !== undefined),
  );
  protected readonly canCreate = computed(
    () => this.search.source() !== undefined && (this.isNewOrvikWorkspace || !this.atLocation.client()),
  );

  protected readonly lookOf = (name: string): ChoiceLook => ({
    id: `template-xqclient-sourceclient-${name}`,
    icon: depotStream,
  });

  protected onCreate(): void {
    const { xqport, xquser } = this.data;
    const template = this.search.source();
    if (!xqport || !xquser) return;
    if (template === undefined) return this.problem.set({ message: 'Please select a XQ Template.' });
    if (!this.canCreate()) return;
    const name = this.place.trimmedName();
    const client = sessionClient(this.atLocation);
    const session: CreateWorkspaceSession = {
      mode: CreateWorkspaceMode.Template,
      isNewOrvikWorkspace: this.isNewOrvikWorkspace,
      ...client,
      name,
      parentDir: this.place.folder(),
      includeNameInPath: this.place.includeName(),
      connection: { xqport, xquser, connectionState: ConnectionState.ConnectedAndAuthenticated },
      clientName: client.clientName ?? name,
      template,
    };
    const error = validateCreateWorkspaceSession(session);
    this.problem.set(error && { message: error.message, isAboutNames: error.field === CreateWorkspaceField.Name });
    if (!error) this.dialogRef.close({ kind: CreateWorkspaceResultKind.Create, session });
  }

  protected goBack(): void {
    this.dialogRef.close({ kind: CreateWorkspaceResultKind.Back });
  }

  protected dismiss(): void {
    this.dialogRef.close();
  }

  private async listClients(filter: string): Promise<string[]> {
    const { xqport, xquser } = this.data;
    const clients = await this.xqClientService.listClients({ workdir: '~', xqport, xquser }, { filter });
    return clients.map((client) => client.getClient());
  }

  private onSearchFailure(error: unknown): void {
    if (error instanceof OrvikError && error.cancelledRemedy) this.goBack();
    else this.logger.error(`Failed to discover XQ clients: ${errorToMessage(error)}`);
  }
}

/** Resolves with nothing when the dialog was dismissed. */
export function openTemplateWorkspaceDialog(
  dialog: MatDialog,
  data: CreateWorkspaceDialogData,
): Promise<CreateWorkspaceDialogResult | undefined> {
  return openDialog(dialog, TemplateWorkspaceDialogComponent, data, {
    autoFocus: '#id-orvik-templatexq-clickable-template-client-input',
  });
}
