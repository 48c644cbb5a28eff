import { Component, computed, input, signal } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerChevronRight, tablerInfoCircle, tablerSparkles } from '@ng-icons/tabler-icons';

const kinds = {
  agentdata: { label: 'Agent data', icon: 'tablerSparkles' },
  userdata: { label: 'User data', icon: 'tablerInfoCircle' },
} as const;

/** What programs or people have noted on a version, folded away until someone asks. */
@Component({
  selector: 'versionview-data',
  imports: [NgIcon],
  viewProviders: [provideIcons({ tablerChevronRight, tablerInfoCircle, tablerSparkles })],
  host: { '[id]': 'id("text", "bar")' },
  template: `
    <button class="card-head" [id]="id('clickable', 'toggle')" [attr.aria-expanded]="expanded()" (click)="toggle()">
      <ng-icon class="icon small" [name]="look().icon" />
      <span class="label" [id]="id('text', 'label')">{{ look().label }}</span>
      <ng-icon class="icon small chevron" name="tablerChevronRight" />
    </button>
    @if (expanded()) {
      <dl tabindex="0" [attr.aria-label]="look().label">
        @for (entry of entries(); track entry[0]) {
          <dt [id]="id('comparable', 'key-' + $index)" [class.capitals]="kind() === 'agentdata'">{{ entry[0] }}</dt>
          <dd class="sensitive-data" [id]="id('comparable', 'value-' + $index)">{{ entry[1] }}</dd>
        }
      </dl>
    }
  `,
  styles: `
    :host {
      display: block;
      flex: none;
      border-bottom: 1px solid var(--line);
    }
    .label {
      flex: 1;
    }
    dl {
      max-height: 200px;
      margin: 0;
      padding: 0 var(--space-wide) var(--space);
      overflow-y: auto;
    }
    dt {
      margin-top: var(--space-tight);
      color: var(--text-quiet);
      font-size: var(--type-small);
    }
    .capitals {
      text-transform: uppercase;
    }
    dd {
      max-height: 120px;
      margin: 0;
      overflow: auto;
      white-space: pre-wrap;
      overflow-wrap: anywhere;
      user-select: text;
    }
  `,
})
export class VersionDataComponent {
  readonly kind = input.required<keyof typeof kinds>();
  readonly entries = input.required<[key: string, value: string][]>();

  protected readonly look = computed(() => kinds[this.kind()]);
  protected readonly expanded = signal(false);

  protected id(role: string, name: string): string {
    return `id-orvik-versionview-${role}-${this.kind()}-${name}`;
  }

  protected toggle(): void {
    this.expanded.update((open) => !open);
  }
}
