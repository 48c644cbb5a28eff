import { DatePipe } from '@angular/common';
import { Component, computed, inject } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { AgentsPanelState } from './agents-panel-state.ts';
import { chainLines } from './chain-lines.ts';
import { RunMarkComponent } from './run-mark.component.ts';

/** Every run of the window. Those that one click has started are joined by a bracket. */
@Component({
  selector: 'run-list',
  imports: [DatePipe, MatTooltip, RunMarkComponent],
  templateUrl: './run-list.component.html',
  styleUrls: ['./side-group.css', './run-list.component.css'],
})
export class RunListComponent {
  protected readonly state = inject(AgentsPanelState);
  private readonly lines = computed(() => chainLines(this.state.runs()));

  /** Classes that draw the connector of a run. */
  protected connector(runId: string): string {
    const line = this.lines().get(runId);
    return line ? `chained ${line.place}${line.isRunning ? ' goes-on' : ''}` : '';
  }
}
