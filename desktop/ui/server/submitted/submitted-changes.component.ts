import { Component } from '@angular/core';
import { SubmittedActions } from './submitted-actions.ts';
import { SubmittedChangesState } from './submitted-changes-state.ts';
import { SubmittedDetailsComponent } from './submitted-details.component.ts';
import { SubmittedListComponent } from './submitted-list.component.ts';

/** What everybody has submitted, and what it means for this workspace. */
@Component({
  selector: 'ravelint-changes',
  imports: [SubmittedDetailsComponent, SubmittedListComponent],
  providers: [SubmittedActions, SubmittedChangesState],
  template: `
    <submitted-list />
    <submitted-details />
  `,
  styles: `
    :host {
      display: flex;
      flex: 1;
      min-height: 0;
    }
    submitted-list {
      flex: none;
      width: calc(100% / 3);
      min-width: 224px;
      border-right: 1px solid var(--line);
    }
    submitted-details {
      flex: 1;
    }
    @container workspace (max-width: 640px) {
      submitted-list {
        min-width: 0;
        width: 44%;
      }
    }
  `,
})
export class SubmittedChangesComponent {}
