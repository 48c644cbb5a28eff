import { Component, input, model, output } from '@angular/core';
import { NgIcon } from '@ng-icons/core';

/** An icon that is switched on and off. Whoever names an icon provides it. */
@Component({
  selector: 'orvik-toggle-button',
  imports: [NgIcon],
  host: { '[attr.ariaLabel]': 'null' },
  template: `
    <button
      type="button"
      class="toggle"
      [attr.aria-label]="ariaLabel()"
      [attr.aria-pressed]="selected()"
      [disabled]="disabled()"
      (click)="toggle()"
    >
      @if (icon(); as name) {
        <ng-icon [name]="name" [size]="iconSize()" aria-hidden="true" />
      }
    </button>
  `,
  styles: `
    :host {
      display: inline-flex;
    }
    .toggle:disabled {
      opacity: 0.5;
    }
  `,
})
export class ToggleButtonComponent {
  readonly icon = input<string>();
  readonly iconSize = input('12px');
  readonly selected = model(false);
  readonly disabled = input(false);
  readonly ariaLabel = input<string>();
  /** The new state. */
  readonly onToggle = output<boolean>();

  protected toggle(): void {
    this.selected.update((on) => !on);
    this.onToggle.emit(this.selected());
  }
}
