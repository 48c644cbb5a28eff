import { LiveAnnouncer } from '@angular/cdk/a11y';
import { Component, computed, inject } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerFolders, tablerGitMerge, tablerRefresh } from '@ng-icons/tabler-icons';
import { inSlices } from '../backend/index.ts';
import { ServerConflicts } from '../compare/index.ts';
import { CreateWorkspaceUIFlowService } from '../create-workspace/index.ts';
import { TelemetryService } from '../telemetry/index.ts';
import {
  AppButtonComponent,
  CommandId,
  counted,
  DiskNavigationService,
  formatByteStr,
  WORKSPACE_VIEW_KEYS,
  WorkspaceCommands,
  WorkspaceView,
} from '../core/index.ts';
import {
  connectionTexts,
  getConnectionIndicatorClass,
  getStatusTooltip,
  showLoginButton,
  showXQStream,
} from './connection-display.ts';
import { ProjectViewState } from './projectview-state.ts';
import { FileNameDirective, ToggleGroupComponent } from '../widgets/index.ts';
import { OvkWorkspaceService, StatusScanMode } from '../versions/index.ts';
import { listChangedFiles } from './timeline/changed-files.ts';
import { WorkspaceConnection, type SyncOffer } from './workspace-connection.ts';
import { WORKSPACE_VIEW_LABELS } from './workspace-tabs.ts';

/** What a workspace offers as a whole: its views on the left, its server on the right. */
@Component({
  selector: 'projectview-toolbar',
  imports: [AppButtonComponent, FileNameDirective, MatTooltip, NgIcon, ToggleGroupComponent],
  viewProviders: [provideIcons({ tablerFolders, tablerGitMerge, tablerRefresh })],
  templateUrl: './projectview-toolbar.component.html',
  styleUrl: './projectview-toolbar.component.css',
})
export class ProjectViewToolbarComponent {
  private readonly commands = inject(WorkspaceCommands);
  private readonly diskNavigation = inject(DiskNavigationService);
  private readonly serverConflicts = inject(ServerConflicts);
  private readonly state = inject(ProjectViewState);
  private readonly createWorkspaceUIFlow = inject(CreateWorkspaceUIFlowService);
  private readonly telemetryService = inject(TelemetryService);
  private readonly store = inject(OvkWorkspaceService);
  private readonly announcer = inject(LiveAnnouncer);
  protected readonly connection = inject(WorkspaceConnection);
  protected readonly formatByteStr = formatByteStr;

  protected readonly labels = computed(() => this.state.tabs().map((view) => WORKSPACE_VIEW_LABELS[view] ?? ''));
  protected readonly chosen = computed(() => this.state.tabs().indexOf(this.state.view()));
  protected readonly isShowingStreams = computed(() => this.state.view() === WorkspaceView.Streams);

  protected readonly details = computed(() => connectionTexts(this.connection.facts()));
  protected readonly isConnected = computed(() => this.indicator() === 'connected');
  protected readonly indicator = computed(() => getConnectionIndicatorClass(this.connection.facts().state));
  protected readonly status = computed(() => getStatusTooltip(this.connection.facts()));
  protected readonly offersLogin = computed(() => {
    const facts = this.connection.facts();
    // Nobody is asked to sign in before it is known whether they are signed in.
    const isKnown = facts.port !== '' || !this.connection.loading();
    return isKnown && this.commands.canRun(CommandId.SessionLogin) && showLoginButton(facts);
  });
  /** A workspace without a server, as soon as that is sure. */
  protected readonly offersCollaboration = computed(
    () => !this.connection.facts().isXQWorkspace && !this.connection.loading() && !this.details().length,
  );
  /** The end of its name tells one stream from the others. */
  protected readonly stream = computed(() => {
    const { stream } = this.connection.facts();
    const end = stream.lastIndexOf('/');
    return { depot: stream.slice(0, end), name: stream.slice(end) };
  });
  protected readonly showsStream = computed(
    () => this.state.canShow(WorkspaceView.Streams) && showXQStream(this.connection.facts()),
  );

  /** People see in the timeline what was found; those who don't hear it. */
  protected async detectChanges(): Promise<void> {
    const workdir = this.diskNavigation.getCurrentNavigation().workspacePath;
    this.diskNavigation.refresh();
    // Joins the scan that has just begun.
    await this.store.status(workdir, StatusScanMode.DiscardIfInFlight).catch(() => undefined);
    if (this.store.statusFailure(workdir))
      return void this.announcer.announce('The files could not be looked through.');
    const { length } = await inSlices(listChangedFiles(this.store.getStatusItems(workdir)));
    void this.announcer.announce(length ? `${counted(length, 'changed file')}.` : 'No changes.');
  }

  protected chooseTab(index: number): void {
    this.setView(this.state.tabs()[index] ?? WorkspaceView.LocalVersions);
  }

  protected showStreams(): void {
    this.setView(WorkspaceView.Streams);
  }

  protected sync({ change }: SyncOffer): void {
    void this.commands.run(CommandId.WorkspaceSync, { changelist: change });
  }

  protected openConflicts(): void {
    const cwd = this.diskNavigation.getCurrentNavigation().workspacePath;
    void this.serverConflicts.settle({ title: '', description: '', cwd });
  }

  protected async signIn(): Promise<void> {
    if (!(await this.connection.needsLogin())) return;
    const { port, user } = this.connection.facts();
    void this.commands.run(CommandId.SessionLogin, { xqport: port || undefined, xquser: user || undefined });
  }

  protected async openCreateClientModal(): Promise<void> {
    const { absPath, workspacePath } = this.diskNavigation.getCurrentNavigation();
    const workdir = workspacePath || absPath;
    this.telemetryService.convertWorkspace(workdir);
    await this.createWorkspaceUIFlow.createXQWorkspaceAction(workdir);
  }

  protected inspectEnvironment(): void {
    void this.commands.run(CommandId.WorkspaceInspectEnvironment);
  }

  private setView(view: WorkspaceView): void {
    void this.commands.run(CommandId.WorkspaceSetView, { view: WORKSPACE_VIEW_KEYS[view] });
  }
}
