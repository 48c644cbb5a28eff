import { Component, computed, input } from '@angular/core';
import { diffActionPillLabel } from './diff-sources.ts';

const looks = { NEW: 'new', DEL: 'deleted', MOD: 'modified' } as const;

/** Says in three letters what happened to a file. */
@Component({
  selector: 'orvik-diff-pill',
  host: { '[class]': '"badge " + looks[label()]' },
  template: '{{ label() }}',
})
export class DiffPillComponent {
  readonly action = input.required<string>();
  protected readonly looks = looks;
  protected readonly label = computed(() => diffActionPillLabel(this.action()));
}
