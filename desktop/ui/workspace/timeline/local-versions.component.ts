import { Component, inject } from '@angular/core';
import { CommandId, WorkspaceCommands } from '../../core/index.ts';
import { ExperimentToolbarComponent } from '../../versions/index.ts';
import { TimelineSectionComponent } from '../../widgets/index.ts';
import { LocalVersionsState } from './local-versions-state.ts';
import { NextVersionComponent } from './next-version.component.ts';
import { NextVersionState } from './next-version-state.ts';
import { TimelineCommands } from './timeline-commands.ts';
import { VersionExchanges } from './version-exchanges.ts';
import { VersionHistoryComponent } from './version-history.component.ts';
import { VersionHistoryState } from './version-history-state.ts';
import { VersionRename } from './version-rename.ts';

/** What has changed since the last version, and every version before. */
@Component({
  selector: 'timeline-local-versions',
  imports: [ExperimentToolbarComponent, NextVersionComponent, TimelineSectionComponent, VersionHistoryComponent],
  providers: [
    LocalVersionsState,
    NextVersionState,
    TimelineCommands,
    VersionExchanges,
    VersionHistoryState,
    VersionRename,
  ],
  template: `
    <timeline-section
      name="versions"
      label="Local Versions"
      [info]="localVersionsInfoTooltip"
      [color]="state.accentColor()"
    >
      <experiment-toolbar />
      <timeline-next-version />
      @if (state.emptyClientOffer(); as offer) {
        <button
          id="id-orvik-timeline-clickable-timeline-empty-sync"
          class="button primary"
          (click)="commands.run(syncCommand, { changelist: offer.change })"
        >
          Sync changes
        </button>
      } @else {
        <timeline-version-history />
      }
    </timeline-section>
  `,
  styles: `
    button {
      justify-self: center;
    }
  `,
})
export class LocalVersionsComponent {
  protected readonly state = inject(LocalVersionsState);
  protected readonly commands = inject(WorkspaceCommands);
  protected readonly syncCommand = CommandId.WorkspaceSync;
  protected readonly localVersionsInfoTooltip =
    'Local versions are backups of your workspace files. They let you restore prior work without involving the Ravelint server. To check out a local version to a Ravelint server, reconcile it first.';
}
