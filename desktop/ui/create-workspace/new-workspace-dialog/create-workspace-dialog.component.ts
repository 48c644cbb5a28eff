import { Component, computed, ElementRef, inject, signal, viewChild } from '@angular/core';
import { MAT_DIALOG_DATA, type MatDialog, MatDialogRef } from '@angular/material/dialog';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerGitMerge } from '@ng-icons/tabler-icons';
import { cmdDescribeConfig, errorToMessage, OrvikError } from '../../backend/index.ts';
import { ConsolidatedServerService, XQClientService } from '../../connection/index.ts';
import {
  AppButtonComponent,
  ChoiceFieldComponent,
  type ChoiceLook,
  ConnectionState,
  DialogFrameComponent,
  fileExistsSync,
  joinPath,
  openDialog,
} from '../../core/index.ts';
import { XQStreamService } from '../../server-data/index.ts';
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
import { depotLocal, depotStream } from '../dialog-parts/depot-icons.ts';
import { type DialogProblem, ErrorBannerComponent } from '../dialog-parts/error-banner.component.ts';
import { PlaceFieldsComponent } from '../dialog-parts/place-fields.component.ts';
import { placeOnServer } from '../workspace-place.ts';
import { DepotStreamChoice } from './depot-stream-choice.ts';

/** Asks on which stream of a server a new workspace will work, and where it will be. */
@Component({
  selector: 'app-create-workspace-dialog',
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
  templateUrl: './create-workspace-dialog.component.html',
  styleUrl: '../dialog-parts/server-dialogs.css',
})
export class CreateWorkspaceDialogComponent {
  protected readonly data = inject<CreateWorkspaceDialogData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, CreateWorkspaceDialogResult>>(MatDialogRef);
  private readonly consolidatedServerService = inject(ConsolidatedServerService);
  private readonly xqClientService = inject(XQClientService);
  private readonly xqStreamService = inject(XQStreamService);
  private readonly streamGroup = viewChild('streams', { read: ElementRef<HTMLElement> });

  protected readonly icons = { depot: depotStream, stream: tablerGitMerge };
  /** A folder that has local versions already stays where it is. */
  protected readonly isNewOrvikWorkspace = !this.data.workdir || !fileExistsSync(joinPath(this.data.workdir, '.orvik'));
  protected readonly place = placeOnServer(this.data.workdir);
  protected readonly atLocation = watchClientAt(this.place.target);

  private readonly server = signal({ xqport: this.data.xqport ?? '', xquser: this.data.xquser ?? '' });
  private readonly connectionState = signal<ConnectionState>(ConnectionState.NotConnected);
  protected readonly runningInit = signal(true);
  protected readonly problem = signal<DialogProblem | undefined>(
    this.data.errorMessage ? { message: this.data.errorMessage } : undefined,
  );
  protected readonly wrongField = signal<CreateWorkspaceField>(CreateWorkspaceField.None);
  protected readonly fields = CreateWorkspaceField;

  protected readonly choice = new DepotStreamChoice(
    {
      listDepots: () => this.xqClientService.listDepots({ workdir: this.place.target(), ...this.server() }),
      listStreams: (depot) =>
        this.xqStreamService.listStreams(this.place.target(), `Stream~=//${depot}`, this.server()),
    },
    (error) => this.onListingFailure(error),
  );

  protected readonly depotNames = computed(() => this.choice.filteredDepots().map(({ name }) => name));
  protected readonly connection = computed(() =>
    this.atLocation.client() ? this.atLocation.connection() : this.server(),
  );
  /** A client that is there already brings its stream along. */
  private readonly stream = computed(() => {
    const client = this.atLocation.client();
    if (!client) return { depotName: this.choice.depotName(), streamName: this.choice.streamName() };
    const streamName = client.getStream();
    return { depotName: streamName.split('/')[2] ?? '', streamName };
  });
  protected readonly label = computed(() =>
    createButtonLabel(this.isNewOrvikWorkspace, this.atLocation.client() !== undefined),
  );
  protected readonly canCreate = computed(
    () =>
      this.connectionState() === ConnectionState.ConnectedAndAuthenticated &&
      this.stream().depotName !== '' &&
      this.stream().streamName !== '' &&
      this.place.name() !== '' &&
      (this.isNewOrvikWorkspace || !this.atLocation.client()),
  );

  constructor() {
    void this.load().finally(() => this.runningInit.set(false));
  }

  protected readonly lookOfDepot = (name: string): ChoiceLook => {
    const isStream = this.choice.filteredDepots().find((depot) => depot.name === name)?.isStream ?? false;
    const icon = isStream ? depotStream : depotLocal;
    return { id: `create-xqworkspace-depot-${name}`, icon, disabled: !isStream };
  };

  protected readonly lookOfStream = (path: string): ChoiceLook => ({ id: `create-xqworkspace-stream-${path}` });

  protected completeDepot(): void {
    this.choice.completeDepot();
    this.streamGroup()?.nativeElement.querySelector('input')?.focus();
  }

  protected onCreate(): void {
    const { xqport, xquser } = this.data;
    if (!xqport || !xquser || !this.canCreate()) return;
    const session: CreateWorkspaceSession = {
      mode: CreateWorkspaceMode.New,
      isNewOrvikWorkspace: this.isNewOrvikWorkspace,
      name: this.place.trimmedName(),
      parentDir: this.place.folder(),
      includeNameInPath: this.place.includeName(),
      connection: { xqport, xquser, connectionState: this.connectionState() },
      ...this.stream(),
      ...sessionClient(this.atLocation),
    };
    const error = validateCreateWorkspaceSession(session);
    this.wrongField.set(error?.field ?? CreateWorkspaceField.None);
    this.problem.set(error && { message: error.message, isAboutNames: error.field === CreateWorkspaceField.Name });
    if (!error) this.dialogRef.close({ kind: CreateWorkspaceResultKind.Create, session });
  }

  protected goBack(): void {
    this.dialogRef.close({ kind: CreateWorkspaceResultKind.Back });
  }

  protected dismiss(): void {
    this.dialogRef.close();
  }

  /** Without a sign-in before, the folder's own settings say which server is meant. */
  private async load(): Promise<void> {
    if (!this.data.xqport || !this.data.xquser) {
      const config = await cmdDescribeConfig({ workdir: this.place.target() }).catch(() => undefined);
      this.server.update(({ xqport, xquser }) => ({
        xqport: xqport || (config?.getPort() ?? ''),
        xquser: xquser || (config?.getUser() ?? ''),
      }));
    }
    const { xqport, xquser } = this.server();
    if (!xqport) return;
    const known = this.consolidatedServerService.getConnectionDetails(xqport, xquser);
    this.connectionState.set(known?.connection ?? ConnectionState.NotConnected);
    await this.choice.loadDepots();
    await this.choice.loadStreams();
  }

  private onListingFailure(error: unknown): void {
    if (error instanceof OrvikError && error.cancelledRemedy) this.goBack();
    else this.problem.set({ message: errorToMessage(error) });
  }
}

/** Resolves with nothing when the dialog was dismissed. */
export function openNewWorkspaceDialog(
  dialog: MatDialog,
  data: CreateWorkspaceDialogData,
): Promise<CreateWorkspaceDialogResult | undefined> {
  return openDialog(dialog, CreateWorkspaceDialogComponent, data, {
    autoFocus: '#id-orvik-createxq-clickable-depot-input, #id-orvik-createxq-clickable-back button',
  });
}
