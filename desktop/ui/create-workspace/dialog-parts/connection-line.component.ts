import { Component, input } from '@angular/core';

/** Says with which server a workspace will work, and as whom. */
@Component({
  selector: 'orvik-connection-line',
  template: `
    <span>
      Server: <b class="sensitive-data" [id]="'id-orvik-' + dialog() + '-comparable-xqport'">{{ xqport() }}</b>
    </span>
    <span>
      User: <b class="sensitive-data" [id]="'id-orvik-' + dialog() + '-comparable-xquser'">{{ xquser() }}</b>
    </span>
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space-hair) var(--space-section);
      color: var(--text-quiet);
    }
    b {
      color: var(--text);
      font-weight: var(--weight-label);
      overflow-wrap: anywhere;
    }
  `,
})
export class ConnectionLineComponent {
  /** The dialog's own part of its element ids. */
  readonly dialog = input.required<string>();
  readonly xqport = input.required<string>();
  readonly xquser = input.required<string>();
}
