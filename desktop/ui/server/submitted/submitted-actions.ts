import { inject, Injectable } from '@angular/core';
import { DiffUIFlowService } from '../../compare/index.ts';
import { CommandId, ProjectViewStateService, WorkspaceCommands, WorkspaceView } from '../../core/index.ts';
import { SubmittedChangesState } from './submitted-changes-state.ts';

/** What people do with a submitted changelist, from its menu or beside the list. */
@Injectable()
export class SubmittedActions {
  private readonly commands = inject(WorkspaceCommands);
  private readonly projectViewStateService = inject(ProjectViewStateService);
  private readonly diffUIFlowService = inject(DiffUIFlowService);
  private readonly state = inject(SubmittedChangesState);

  syncChangelist(changelist: string): void {
    void this.commands.run(CommandId.WorkspaceSync, { changelist });
  }

  compareWithPrevious(changelist: string): void {
    void this.diffUIFlowService.diffSubmittedAgainstPreviousUIFlow(this.state.workdir(), changelist);
  }

  restoreVersion(hash: string): void {
    void this.commands.run(CommandId.VersionRestore, { hash });
  }

  showLocalVersions(): void {
    this.projectViewStateService.setWorkspaceView(this.state.workdir(), WorkspaceView.LocalVersions);
  }
}
