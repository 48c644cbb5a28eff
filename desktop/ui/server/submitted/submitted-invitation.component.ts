import { Component, inject } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { ConnectionService } from '../../connection/index.ts';
import { CommandId, ConnectionState, OutsideLinks, OutsidePageDirective, WorkspaceCommands } from '../../core/index.ts';
import { CreateWorkspaceMode, CreateWorkspaceUIFlowService } from '../../create-workspace/index.ts';
import { orvikMark } from '../../widgets/index.ts';
import { SubmittedChangesState } from './submitted-changes-state.ts';

/** The way to the history of a server, for whoever can't see it from this workspace. */
@Component({
  selector: 'submitted-invitation',
  imports: [NgIcon, OutsidePageDirective],
  viewProviders: [provideIcons({ orvikMark })],
  template: `
    <ng-icon class="mark" name="orvikMark" />
    @switch (state.connection()) {
      @case (ConnectionState.NotConnected) {
        <p>Ready to unlock the power of global creative collaboration?</p>
        <button class="button primary" outsidePage="solutions" (click)="links.openSolutions()">
          Tell me about Ravelint
        </button>
        <p>Already have XQ running? <button class="link" (click)="signIn()">Add a XQ Server</button></p>
      }
      @case (ConnectionState.Connected) {
        <p>Looks like you're not signed in.</p>
        <button class="button primary" (click)="signIn()">Sign in</button>
      }
      @default {
        <p>Looks like you don't have a client for the workspace.</p>
        <button class="button primary" (click)="createClient()">Connect Workspace to Ravelint</button>
      }
    }
  `,
  styles: `
    :host {
      display: grid;
      flex: 1;
      gap: var(--space-wide);
      place-content: center;
      justify-items: center;
      padding: var(--space-section);
      text-align: center;
    }
    .mark {
      --ng-icon__size: 48px;
    }
  `,
})
export class SubmittedInvitationComponent {
  private readonly commands = inject(WorkspaceCommands);
  private readonly connectionService = inject(ConnectionService);
  private readonly createWorkspaceUIFlow = inject(CreateWorkspaceUIFlowService);
  protected readonly links = inject(OutsideLinks);
  protected readonly state = inject(SubmittedChangesState);
  protected readonly ConnectionState = ConnectionState;

  protected signIn(): void {
    void this.commands.run(CommandId.SessionLogin);
  }

  protected async createClient(): Promise<void> {
    const workdir = this.state.workdir();
    const details = this.connectionService.getConnectionDetails(workdir)?.getContents();
    await this.createWorkspaceUIFlow.openCreateWorkspaceDialog({
      workdir,
      mode: CreateWorkspaceMode.New,
      xqport: details?.getXQPort(),
      xquser: details?.getXQUser(),
      clientName: details?.getXQClient(),
    });
  }
}
