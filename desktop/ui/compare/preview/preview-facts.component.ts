import { Component, computed, input } from '@angular/core';
import type { FactRow } from './file-facts.ts';

/** What is known of a file, a label and its value on each line. A value that is too long goes below. */
@Component({
  selector: 'preview-facts',
  template: `
    <dl>
      @for (row of known(); track row[0]) {
        <div>
          <dt>{{ row[0] }}</dt>
          <dd>{{ row[1] }}</dd>
        </div>
      }
    </dl>
  `,
  styles: `
    dl {
      margin: 0;
      font-size: var(--type-small);
      line-height: 20px;
    }
    div {
      display: flex;
      flex-wrap: wrap;
      justify-content: space-between;
      column-gap: var(--space);
    }
    dt {
      color: var(--text-quiet);
    }
    dd {
      margin: 0 0 0 auto;
      user-select: text;
    }
  `,
})
export class PreviewFactsComponent {
  readonly rows = input.required<readonly FactRow[]>();
  protected readonly known = computed(() => this.rows().filter(([, value]) => value));
}
