import { Component, inject } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerPlus } from '@ng-icons/tabler-icons';
import { DropZoneComponent, TimelineSectionComponent } from '../../widgets/index.ts';
import { ChangelistDrop } from './changelist-drop.ts';
import { PendingChangelistCardComponent } from './pending-changelist-card.component.ts';
import { PendingChangelistsState } from './pending-changelists-state.ts';

/** The files that are open on the server, by changelist, for whoever is signed in. */
@Component({
  selector: 'timeline-pending-changelists',
  imports: [DropZoneComponent, NgIcon, PendingChangelistCardComponent, TimelineSectionComponent],
  providers: [ChangelistDrop, PendingChangelistsState],
  viewProviders: [provideIcons({ phosphorCircleNotch, tablerPlus })],
  templateUrl: './pending-changelists.component.html',
  styleUrl: './pending-changelists.component.css',
})
export class PendingChangelistsComponent {
  protected readonly state = inject(PendingChangelistsState);
  protected readonly drop = inject(ChangelistDrop);
  protected readonly pendingChangelistsInfoTooltip =
    'Pending changelists are sets of files you currently have checked out on a Ravelint server. Use pending changelists to submit your work.';

  /** Whoever makes a changelist names it next, unless they write something else. */
  protected async createPendingChangelist(button: HTMLElement): Promise<void> {
    const made = await this.state.create();
    if (made && document.activeElement === button && !this.state.editing()) this.state.startEditDesc(made);
  }
}
