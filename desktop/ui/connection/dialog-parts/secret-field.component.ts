import { Component, input, model, output } from '@angular/core';
import { provideIcons } from '@ng-icons/core';
import { featherEye, featherEyeOff } from '@ng-icons/feather-icons';
import { IconButtonComponent, LabelledFieldComponent } from '../../core/index.ts';

/** A field for a password, which can be read only for the asking. */
@Component({
  selector: 'orvik-secret-field',
  imports: [IconButtonComponent, LabelledFieldComponent],
  viewProviders: [provideIcons({ featherEye, featherEyeOff })],
  template: `
    <orvik-labelled-field [fieldId]="fieldId()" [label]="label()" [error]="error()" [errorId]="errorId()">
      <div class="box">
        <input
          #field
          class="field"
          spellcheck="false"
          [id]="fieldId()"
          [class.with-toggle]="toggleId()"
          [type]="isVisible() ? 'text' : 'password'"
          [autocomplete]="autocomplete()"
          [value]="value()"
          [attr.aria-invalid]="!!error()"
          [attr.aria-describedby]="error() ? errorId() : null"
          (focus)="field.select()"
          (input)="value.set(field.value)"
          (keydown.enter)="entered.emit()"
          (blur)="left.emit()"
        />
        @if (toggleId()) {
          <button
            [id]="toggleId()"
            [iconButton]="isVisible() ? 'Hide password' : 'Show password'"
            [hint]="isVisible() ? 'Hide Password' : 'Show Password'"
            [matTooltipShowDelay]="250"
            [icon]="isVisible() ? 'featherEyeOff' : 'featherEye'"
            (mousedown)="$event.preventDefault()"
            (click)="$event.stopPropagation(); isVisible.set(!isVisible())"
          ></button>
        }
      </div>
    </orvik-labelled-field>
  `,
  styles: `
    :host {
      display: block;
    }
    .box {
      position: relative;
    }
    .with-toggle {
      padding-inline-end: 32px;
    }
    button {
      position: absolute;
      inset: 2px 2px auto auto;
    }
  `,
})
export class SecretFieldComponent {
  readonly fieldId = input.required<string>();
  /** Element id of the button that shows the password; without it there is none. */
  readonly toggleId = input('');
  readonly errorId = input('');
  readonly label = input.required<string>();
  readonly autocomplete = input.required<'current-password' | 'new-password'>();
  /** What is wrong with the password; empty while it will do. */
  readonly error = input('');
  readonly value = model.required<string>();
  readonly isVisible = model(false);
  /** The Enter key was pressed in the field. */
  readonly entered = output();
  /** The keyboard went elsewhere. */
  readonly left = output();
}
