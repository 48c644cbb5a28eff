import { Component, inject } from '@angular/core';
import { ConnectionState } from '../../core/index.ts';
import { SubmittedActions } from './submitted-actions.ts';
import { SubmittedChangesState } from './submitted-changes-state.ts';
import { SubmittedDetailsComponent } from './submitted-details.component.ts';
import { SubmittedInvitationComponent } from './submitted-invitation.component.ts';
import { SubmittedListComponent } from './submitted-list.component.ts';

/** What everybody has submitted, and what it means for this workspace. */
@Component({
  selector: 'ravelint-changes',
  imports: [SubmittedDetailsComponent, SubmittedInvitationComponent, SubmittedListComponent],
  providers: [SubmittedActions, SubmittedChangesState],
  template: `
    @switch (state.connection()) {
      @case (ConnectionState.ConnectedAndAuthenticated) {
        <submitted-list />
        <submitted-details />
      }
      @case (ConnectionState.NotConnected) {
        <submitted-invitation />
      }
      @default {
        <p class="empty">No Changelists to show</p>
        <submitted-invitation />
      }
    }
  `,
  styles: `
    :host {
      display: flex;
      flex: 1;
      min-height: 0;
    }
    submitted-list,
    .empty {
      flex: none;
      width: calc(100% / 3);
      min-width: 224px;
      border-right: 1px solid var(--line);
    }
    submitted-details {
      flex: 1;
    }
    @container workspace (max-width: 640px) {
      submitted-list,
      .empty {
        min-width: 0;
        width: 44%;
      }
    }
  `,
})
export class SubmittedChangesComponent {
  protected readonly state = inject(SubmittedChangesState);
  protected readonly ConnectionState = ConnectionState;
}
