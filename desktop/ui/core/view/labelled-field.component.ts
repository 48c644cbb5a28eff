import { Component, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerInfoCircle } from '@ng-icons/tabler-icons';

/** What stands around a field: its label with a word of help, and what is wrong with what it holds. */
@Component({
  selector: 'orvik-labelled-field',
  imports: [MatTooltip, NgIcon],
  viewProviders: [provideIcons({ tablerInfoCircle })],
  template: `
    <span class="label">
      <label [for]="fieldId()">{{ label() }}</label>
      @if (help()) {
        <ng-icon name="tablerInfoCircle" size="14px" [matTooltip]="help()" />
      }
    </span>
    <ng-content />
    @if (error()) {
      <p class="field-error custom-animate-wiggle" [id]="errorId()">{{ error() }}</p>
    }
  `,
  styles: `
    :host {
      display: block;
    }
    .label {
      display: flex;
      gap: var(--space-tight);
      align-items: center;
    }
  `,
})
export class LabelledFieldComponent {
  readonly fieldId = input.required<string>();
  readonly label = input.required<string>();
  /** A tooltip beside the label. */
  readonly help = input('');
  /** Empty while what the field holds will do. */
  readonly error = input('');
  readonly errorId = input('');
}
