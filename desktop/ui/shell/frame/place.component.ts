import { Component, input, output } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { NgIcon } from '@ng-icons/core';
import { consume, swallowSecondClick } from '../../core/index.ts';

/** One entry of the side navigation, with the small action that comes with the pointer or the keyboard. */
@Component({
  selector: 'li[orvikPlace]',
  imports: [MatTooltip, NgIcon],
  host: { class: 'place' },
  template: `
    <ng-content />
    <button
      class="place-open"
      [id]="openId()"
      [attr.aria-current]="current() ? 'page' : null"
      [matTooltip]="hint()"
      (click)="opened.emit($event)"
    >
      @if (icon(); as name) {
        <ng-icon class="icon" [name]="name" />
      }
      <span class="cut" [id]="textId()">{{ label() }}</span>
    </button>
    @if (action(); as name) {
      <button
        class="button icon-only transparent"
        [id]="actionId()"
        [attr.aria-label]="name + ': ' + label()"
        [matTooltip]="name"
        (click)="act($event)"
      >
        <ng-icon class="icon tiny" [name]="actionIcon()" />
      </button>
    }
  `,
})
export class PlaceComponent {
  readonly label = input.required<string>();
  readonly icon = input<string>();
  readonly hint = input('');
  readonly current = input(false);
  readonly openId = input<string>('');
  readonly textId = input<string>('');
  readonly action = input<string>();
  readonly actionIcon = input('featherX');
  readonly actionId = input<string>('');

  readonly opened = output<Event>();
  readonly acted = output();

  protected act(event: Event): void {
    consume(event);
    // The next entry may come to lie there, and nobody wants that removed too.
    swallowSecondClick();
    this.acted.emit();
  }
}
