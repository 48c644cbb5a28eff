import { Component, input, model } from '@angular/core';

/** Whether files go into a new changelist, with a word on what that means. */
@Component({
  selector: 'new-changelist-choice',
  template: `
    <label [id]="toggleId()" [class.locked]="locked()">
      <input
        class="checkbox"
        type="checkbox"
        [checked]="checked()"
        [attr.aria-disabled]="locked() || null"
        [attr.aria-describedby]="hintId()"
        (click)="hold($event)"
        (change)="checked.set(!checked())"
      /><span>Add to new changelist</span>
    </label>
    <p [id]="hintId()">{{ hint() }}</p>
  `,
  styles: `
    label {
      display: inline-flex;
      gap: var(--space);
      cursor: pointer;
    }
    p {
      margin-inline-start: calc(16px + var(--space));
      color: var(--text-quiet);
    }
    .locked,
    .locked > .checkbox {
      cursor: not-allowed;
    }
    .locked > .checkbox {
      opacity: 0.5;
    }
  `,
})
export class NewChangelistChoiceComponent {
  readonly toggleId = input.required<string>();
  readonly hintId = input.required<string>();
  readonly hint = input.required<string>();
  /** People can't change it. */
  readonly locked = input(false);
  readonly checked = model.required<boolean>();

  protected hold(event: Event): void {
    if (this.locked()) event.preventDefault();
  }
}
