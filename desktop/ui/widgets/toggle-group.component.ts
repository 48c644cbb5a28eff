import { Component, input, model, output } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon } from '@ng-icons/core';
import { OneStopDirective } from './one-stop.directive.ts';

/** A row of options of which one is chosen. Whoever names an icon provides it. */
@Component({
  selector: 'orvik-toggle-group',
  imports: [MatTooltip, NgIcon, OneStopDirective],
  host: { '[attr.ariaLabel]': 'null' },
  template: `
    <div
      class="toggles {{ size() }}"
      [class.rounded]="rounded()"
      role="group"
      orvikOneStop="[aria-pressed=true]"
      [attr.aria-label]="ariaLabel()"
    >
      @for (option of options(); track $index) {
        @let disabled = disabledOptions()[$index] ?? false;
        <button
          type="button"
          class="toggle"
          [attr.aria-label]="optionNames()[$index]"
          [attr.aria-pressed]="$index === selected()"
          [attr.aria-disabled]="disabled"
          [matTooltip]="(disabled ? disabledTooltips()[$index] : optionNames()[$index]) ?? ''"
          (click)="disabled || choose($index)"
        >
          @if (icons()[$index]; as name) {
            <ng-icon [name]="name" [size]="iconSize()" aria-hidden="true" />
          }
          {{ option }}
        </button>
      }
    </div>
  `,
  styles: `
    :host {
      display: inline-flex;
    }
  `,
})
export class ToggleGroupComponent {
  readonly options = input.required<readonly string[]>();
  readonly icons = input<readonly string[]>([]);
  readonly iconSize = input('12px');
  /** An index that no option has marks none. */
  readonly selected = model(0);
  readonly size = input<'small' | 'toolbar'>('small');
  readonly rounded = input(false);
  readonly ariaLabel = input<string>();
  /** What options that show only an icon are called. */
  readonly optionNames = input<readonly string[]>([]);
  readonly disabledOptions = input<readonly boolean[]>([]);
  readonly disabledTooltips = input<readonly string[]>([]);
  /** The option that was picked, also when it was chosen already. */
  readonly onToggle = output<number>();

  protected choose(index: number): void {
    this.selected.set(index);
    this.onToggle.emit(index);
  }
}
