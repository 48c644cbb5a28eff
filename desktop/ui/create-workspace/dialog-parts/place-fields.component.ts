import { Component, input, output } from '@angular/core';
import type { WorkspacePlace } from '../workspace-place.ts';
import { NameFieldComponent } from './name-field.component.ts';
import { PathPreviewComponent } from './path-preview.component.ts';

/** Asks for name and folder of a new workspace. */
@Component({
  selector: 'orvik-workspace-place-fields',
  imports: [NameFieldComponent, PathPreviewComponent],
  template: `
    <orvik-workspace-name-field
      [dialog]="dialog()"
      [name]="place().name()"
      [maxLength]="place().maxNameLength()"
      [isFixed]="isFixed()"
      (nameChange)="place().rename($event)"
      (entered)="entered.emit()"
    />
    <orvik-workspace-path-preview
      [dialog]="dialog()"
      [(folder)]="place().folder"
      [name]="place().includeName() ? place().name() : ''"
      [isDimmed]="keepsPath()"
      [isFixed]="isFixed()"
    />
    <label class="check-line">
      <input
        #include
        [id]="'id-orvik-' + dialog() + '-clickable-include-name-in-path'"
        class="checkbox"
        type="checkbox"
        [checked]="place().includeName()"
        [disabled]="keepsPath()"
        (change)="place().includeName.set(include.checked)"
      />Include workspace name in path
    </label>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class PlaceFieldsComponent {
  /** The dialog's own part of its element ids. */
  readonly dialog = input.required<string>();
  readonly place = input.required<WorkspacePlace>();
  /** The location has a workspace, which keeps its name and its folder. */
  readonly isFixed = input.required<boolean>();
  /** The path is that of a workspace already. Without its last part it would be the folder above. */
  readonly keepsPath = input.required<boolean>();
  /** The Enter key was pressed in the name. */
  readonly entered = output();
}
