import { Component, computed, input } from '@angular/core';
import { FilePathComponent, ItemMarkComponent } from '../../widgets/index.ts';
import { actionBadge, type ChangelistFile } from './changelist-file.ts';

/** What happens to a file of a changelist: its action, its path, and something to know of it. */
@Component({
  selector: 'changelist-file',
  imports: [FilePathComponent, ItemMarkComponent],
  template: `
    <span class="action">
      @if (badge(); as badge) {
        <orvik-item-mark [badge]="badge" />
      }
    </span>
    <orvik-file-path [path]="file().path" [matTooltipShowDelay]="500" />
    <span class="note">{{ note() }}</span>
  `,
  styles: `
    :host {
      display: contents;
    }
    .action {
      flex: none;
      width: var(--icon-small);
      line-height: 0;
      --icon: var(--icon-small);
    }
    orvik-file-path {
      flex: 1;
    }
    .note {
      flex: none;
      font-size: var(--type-small);
    }
  `,
})
export class ChangelistFileComponent {
  readonly file = input.required<ChangelistFile>();
  /** Names the action where people see nothing but its icon. */
  readonly verb = input.required<string>();
  readonly note = input.required<string>();
  protected readonly badge = computed(() => actionBadge(this.file().action, this.verb()));
}
