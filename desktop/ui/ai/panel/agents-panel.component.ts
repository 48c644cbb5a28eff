import { Component, inject } from '@angular/core';
import type { AgentRun } from '../runs/agent-run.ts';
import { AgentsPanelState } from './agents-panel-state.ts';
import { RunListComponent } from './run-list.component.ts';
import { RunSourcesComponent } from './run-sources.component.ts';
import { RunViewComponent } from './run-view.component.ts';

/** What assistants do for a person: the runs and where they start from at the left, one run at the right. */
@Component({
  selector: 'agents',
  imports: [RunListComponent, RunSourcesComponent, RunViewComponent],
  providers: [AgentsPanelState],
  template: `
    <div class="side">
      <run-list />
      <run-sources />
    </div>
    <!-- Each run begins at its top. -->
    @for (run of selected(); track run.id) {
      <run-view [run]="run" />
    } @empty {
      <p class="empty" id="id-orvik-agents-text-no-selection-message">Select a run or start one from the left panel.</p>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex: 1;
      min-width: 0;
      min-height: 0;
      container: agents / inline-size;
    }
    .side {
      display: flex;
      flex: none;
      flex-direction: column;
      width: calc(100% / 3);
      min-width: 240px;
      border-right: 1px solid var(--line);
      overflow: hidden auto; /* in low windows */
    }
    run-list {
      flex: 1 1 0;
    }
    run-view,
    .empty {
      flex: 1;
      min-width: 0;
      background: var(--ground);
    }
    .empty {
      display: grid;
      place-content: center;
    }
  `,
})
export class AgentsPanelComponent {
  private readonly state = inject(AgentsPanelState);

  protected selected(): AgentRun[] {
    const run = this.state.selectedRun();
    return run ? [run] : [];
  }
}
