import { Component, input } from '@angular/core';
import type { AgentRun } from '../runs/agent-run.ts';

/** How a run stands. */
@Component({
  selector: 'run-mark',
  host: { role: 'img', '[attr.aria-label]': 'names[status()]', '[class]': 'status()' },
  template: `
    @switch (status()) {
      @case ('running') {
        <i class="dot pulsing"></i>
      }
      @case ('done') {
        ✓
      }
      @case ('error') {
        ✕
      }
    }
  `,
  styles: `
    :host {
      display: grid;
      place-items: center;
      font-weight: var(--weight-heading);
    }
    :host(.running) {
      color: var(--blue);
    }
    :host(.done) {
      color: var(--green);
    }
    :host(.error) {
      color: var(--red);
    }
  `,
})
export class RunMarkComponent {
  readonly status = input.required<AgentRun['status']>();
  protected readonly names = { running: 'Running', done: 'Done', error: 'Failed' };
}
