import { Component, computed, input } from '@angular/core';
import { streamPillClass } from './stream-types.ts';

/** The small label with a stream's type. */
@Component({
  selector: 'stream-type',
  host: { '[class]': 'look()' },
  template: '{{ type() }}',
  styles: `
    :host {
      flex: none;
      justify-self: start;
      padding: 0 var(--space-icon);
      border: 1px solid transparent;
      border-radius: var(--round-small);
      background: var(--line);
      color: var(--text-quiet);
      font-size: var(--type-small);
      font-weight: 400;
      line-height: var(--line-small);
    }
    :host(.ovk-stream-pill-mainline) {
      background: var(--blue-deep);
      color: var(--text-link);
    }
    /* The rim tells how firm a stream is: solid for releases, dashed for what passes or only looks on. */
    :host(:is(.ovk-stream-pill-release, .ovk-stream-pill-sparserel)) {
      border-color: var(--grey);
    }
    :host(:is(.ovk-stream-pill-task, .ovk-stream-pill-virtual)) {
      border: 1px dashed var(--grey);
      background: none;
    }
  `,
})
export class StreamTypeComponent {
  readonly type = input.required<string>();
  protected readonly look = computed(() => streamPillClass(this.type()));
}
