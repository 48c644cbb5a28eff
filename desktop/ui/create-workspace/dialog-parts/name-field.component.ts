import { Component, computed, input, model, output } from '@angular/core';
import { provideIcons } from '@ng-icons/core';
import { tablerRefresh } from '@ng-icons/tabler-icons';
import { IconButtonComponent, LabelledFieldComponent } from '../../core/index.ts';
import { generateWorkspaceName } from '../workspace-name.ts';

/** The name of a new workspace, and another one for the asking. */
@Component({
  selector: 'orvik-workspace-name-field',
  imports: [IconButtonComponent, LabelledFieldComponent],
  viewProviders: [provideIcons({ tablerRefresh })],
  template: `
    <orvik-labelled-field label="Workspace Name" [fieldId]="id()">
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
            iconButton="Generate new workspace name"
            icon="tablerRefresh"
            [id]="id() + '-refresh'"
            (click)="onRecreateWorkspaceName($event)"
          ></button>
        }
      </div>
    </orvik-labelled-field>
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
