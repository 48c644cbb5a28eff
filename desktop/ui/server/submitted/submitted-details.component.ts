import { ScrollingModule } from '@angular/cdk/scrolling';
import { Component, computed, inject } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerCopy, tablerFileDiff } from '@ng-icons/tabler-icons';
import {
  FollowSizeDirective,
  IconButtonComponent,
  NamedTooltipDirective,
  SystemService,
  TERMINOLOGY_SYNC,
} from '../../core/index.ts';
import { orvikMark } from '../../widgets/index.ts';
import { ChangelistFileComponent, toChangelistFile, type ChangelistFile } from '../changelists/index.ts';
import { ChangelistStatus, getChangelistStatus } from './changelist-status.ts';
import { SubmittedActions } from './submitted-actions.ts';
import { SubmittedChangesState } from './submitted-changes-state.ts';
import { formatUnixTimestamp, humanReadableVersionHash } from './submitted-texts.ts';

const syncLabels = {
  [ChangelistStatus.Local]: `${TERMINOLOGY_SYNC} Changes`,
  [ChangelistStatus.New]: `${TERMINOLOGY_SYNC} Changes`,
  [ChangelistStatus.Old]: `${TERMINOLOGY_SYNC} Past Changes`,
  [ChangelistStatus.Disabled]: 'Cannot Sync',
};

/** Everything that is known of the chosen changelist, and the way to it. */
@Component({
  selector: 'submitted-details',
  imports: [
    ChangelistFileComponent,
    FollowSizeDirective,
    IconButtonComponent,
    NamedTooltipDirective,
    NgIcon,
    ScrollingModule,
  ],
  viewProviders: [provideIcons({ orvikMark, phosphorCircleNotch, tablerCopy, tablerFileDiff })],
  templateUrl: './submitted-details.component.html',
  styleUrl: './submitted-details.component.css',
})
export class SubmittedDetailsComponent {
  private readonly systemService = inject(SystemService);
  protected readonly actions = inject(SubmittedActions);
  protected readonly state = inject(SubmittedChangesState);

  protected readonly change = computed(() => this.state.selectedDetails()?.getChangelist());
  protected readonly date = computed(() => formatUnixTimestamp(this.change()?.getTime() ?? ''));
  protected readonly facts = computed(() => [
    { name: 'User', value: this.change()?.getUser() ?? '' },
    { name: 'Client', value: this.change()?.getClient() ?? '' },
    { name: 'Path', value: this.change()?.getPath() ?? '' },
  ]);
  /** The local versions that belong to the changelist. */
  protected readonly versions = computed(() =>
    [
      { name: 'Submitted', hashes: this.state.versionsOf(this.state.activeChange(), 'Submit') },
      { name: 'Synced', hashes: this.state.versionsOf(this.state.activeChange(), 'Sync') },
    ].filter(({ hashes }) => hashes.length),
  );
  protected readonly files = computed(() => {
    const details = this.state.selectedDetails();
    const files = details?.getFilesList() ?? [];
    return (files.length ? files : (details?.getShelvedfilesList() ?? [])).map(toChangelistFile);
  });
  private readonly status = computed(() =>
    getChangelistStatus(this.change()?.getChange() ?? '', this.state.currentChange()),
  );
  protected readonly canSync = computed(() => this.status() !== ChangelistStatus.Disabled);
  /** Going back, or staying, is never the next step. */
  protected readonly isAhead = computed(
    () => this.status() === ChangelistStatus.New && this.change()?.getChange() !== this.state.currentChange(),
  );
  protected readonly syncLabel = computed(() => syncLabels[this.status()]);

  protected readonly shortHash = humanReadableVersionHash;
  protected readonly trackByPath = (_index: number, { path }: ChangelistFile): string => path;

  protected copy(event: Event, tooltip: string, text: string): void {
    void this.systemService.copyTextToClipboard(event.currentTarget as HTMLElement, tooltip, text);
  }
}
