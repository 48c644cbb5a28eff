import { Component, input, output } from '@angular/core';
import { MatDialogTitle } from '@angular/material/dialog';
import { MatTooltip } from '@angular/material/tooltip';
import { getButtonOrder } from '../system/platform.ts';
import { AppButtonComponent } from './orvik-button.component.ts';

/** Dialogs can stand on one another, and each is named by its own heading. */
let headings = 0;

/**
 * What every dialog has in common: its title, a way out, a middle that scrolls when the window is low, and a row of
 * buttons in the system's order. Elements marked `dialogCancel` and `dialogConfirm` go into that row.
 */
@Component({
  selector: 'orvik-dialog-frame',
  imports: [AppButtonComponent, MatDialogTitle, MatTooltip],
  template: `
    @if (heading()) {
      <header class="dialog-head" role="none">
        <h2 class="dialog-title" mat-dialog-title [id]="headingId()">{{ heading() }}</h2>
        @if (closeId()) {
          <orvik-button
            buttonType="close"
            ariaLabel="Close dialog"
            matTooltip="Close dialog"
            [id]="closeId()"
            [tabindex]="closeTabindex()"
            (click)="dismiss.emit()"
          />
        }
      </header>
    }
    <div class="body"><ng-content /></div>
    <footer role="none">
      <div class="buttons" [style.order]="cancelOrder">
        @if (cancelId()) {
          <orvik-button buttonType="secondary" label="Cancel" [id]="cancelId()" (click)="dismiss.emit()" />
        }
        <ng-content select="[dialogCancel]" />
      </div>
      <div class="buttons confirm" [style.order]="confirmOrder"><ng-content select="[dialogConfirm]" /></div>
    </footer>
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      gap: var(--space-wide);
      min-height: 0;
      padding: var(--space-section);
    }
    .dialog-head {
      flex: none;
      gap: var(--space);
      margin: 0;
    }
    /* A heading may name a path. */
    .dialog-title {
      flex-shrink: 1;
      min-width: 0;
      overflow-wrap: anywhere;
    }
    .body {
      display: flex;
      flex: 1 1 auto;
      flex-direction: column;
      gap: var(--space-wide);
      min-height: 0;
      /* Room for the focus ring of what stands at the edge. */
      margin: -3px;
      padding: 3px;
      overflow-y: auto;
    }
    footer {
      display: flex;
      flex: none;
      flex-wrap: wrap;
      gap: var(--space);
      justify-content: space-between;
      margin-top: var(--space-tight);
    }
    /* The Tab key goes by what people see, whatever order the system wants. */
    footer,
    .buttons {
      reading-flow: flex-visual;
    }
    .buttons {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space);
    }
    .buttons:empty,
    footer:not(:has(.buttons > *)) {
      display: none;
    }
    .buttons.confirm:only-child,
    .buttons:empty + .confirm {
      margin-inline-start: auto;
    }
  `,
})
export class DialogFrameComponent {
  /** Without a heading the dialog has no head at all. */
  readonly heading = input.required<string>();
  readonly headingId = input(`dialog-heading-${++headings}`);
  /** Element id of the close button; without it there is none. */
  readonly closeId = input('');
  readonly closeTabindex = input<number>();
  /** Element id of the button "Cancel"; without it there is none. */
  readonly cancelId = input('');
  readonly dismiss = output();
  protected readonly cancelOrder = getButtonOrder('cancel');
  protected readonly confirmOrder = getButtonOrder('ok');
}
