import { Component, inject } from '@angular/core';
import { TimelineSectionComponent } from '../../widgets/index.ts';
import { LocalVersionsState } from './local-versions-state.ts';
import { NextVersionComponent } from './next-version.component.ts';
import { NextVersionState } from './next-version-state.ts';
import { TimelineCommands } from './timeline-commands.ts';
import { VersionHistoryComponent } from './version-history.component.ts';
import { VersionHistoryState } from './version-history-state.ts';
import { VersionRename } from './version-rename.ts';

/** What has changed since the last version, and every version before. */
@Component({
  selector: 'timeline-local-versions',
  imports: [NextVersionComponent, TimelineSectionComponent, VersionHistoryComponent],
  providers: [LocalVersionsState, NextVersionState, TimelineCommands, VersionHistoryState, VersionRename],
  template: `
    <timeline-section name="versions" label="Local Versions" [info]="localVersionsInfoTooltip" [color]="accentColor()">
      <timeline-next-version />
      <timeline-version-history />
    </timeline-section>
  `,
})
export class LocalVersionsComponent {
  protected readonly accentColor = inject(LocalVersionsState).accentColor;
  protected readonly localVersionsInfoTooltip =
    'Local versions are backups of your workspace files. They let you restore prior work without involving the Ravelint server. To check out a local version to a Ravelint server, reconcile it first.';
}
