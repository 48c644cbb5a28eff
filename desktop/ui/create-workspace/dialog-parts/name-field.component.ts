import { Component, computed, input, model, output } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerRefresh } from '@ng-icons/tabler-icons';
import { generateWorkspaceName } from '../workspace-name.ts';

/** The name of a new workspace, and another one for the asking. */
@Component({
  selector: 'orvik-workspace-name-field',
  imports: [MatTooltip, NgIcon],
  viewProviders: [provideIcons({ tablerRefresh })],
  template: `
    <label class="label" [for]="id()">Workspace Name</label>
    <div class="with-action">
      <input
        #field
        class="field sensitive-data"
        autocomplete="off"
        spellcheck="false"
        [id]="id()"
        [value]="name()"
        [maxLength]="maxLength()"
        [disabled]="isFixed()"
        (focus)="field.select()"
        (input)="name.set(field.value)"
        (keydown.enter)="entered.emit()"
      />
      @if (!isFixed()) {
        <button
          type="button"
          class="button icon-only transparent"
          aria-label="Generate new workspace name"
          matTooltip="Generate new workspace name"
          [id]="id() + '-refresh'"
          (click)="onRecreateWorkspaceName($event)"
        >
          <ng-icon class="icon small" name="tablerRefresh" />
        </button>
      }
    </div>
  `,
  styleUrl: './with-action.css',
})
export class NameFieldComponent {
  /** The dialog's own part of its element ids. */
  readonly dialog = input.required<string>();
  readonly name = model.required<string>();
  readonly maxLength = input.required<number>();
  /** The location has a workspace, which keeps its name. */
  readonly isFixed = input.required<boolean>();
  /** The Enter key was pressed in the field. */
  readonly entered = output();

  protected readonly id = computed(() => `id-orvik-${this.dialog()}-clickable-workspace-name`);

  protected onRecreateWorkspaceName(event: Event): void {
    event.stopPropagation();
    this.name.set(generateWorkspaceName());
  }
}
