import { Component, input } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { NoticeComponent } from '../../connection/index.ts';

/** Tells of the client workspace that lives at the chosen location. */
@Component({
  selector: 'orvik-client-notice',
  imports: [NgIcon, NoticeComponent],
  viewProviders: [provideIcons({ phosphorCircleNotch })],
  host: { role: 'status' },
  template: `
    @if (isLooking()) {
      <p><ng-icon class="icon small spinner" name="phosphorCircleNotch" />Verifying connection to XQ Server...</p>
    }
    @if (text()) {
      <orvik-notice [id]="'id-orvik-' + dialog() + '-comparable-client-info'">{{ text() }}</orvik-notice>
    }
  `,
  styles: `
    :host {
      display: contents;
    }
    p {
      display: flex;
      gap: var(--space-icon);
      align-items: center;
      margin: 0;
      color: var(--text-quiet);
    }
  `,
})
export class ClientNoticeComponent {
  /** The dialog's own part of its element ids. */
  readonly dialog = input.required<string>();
  /** Empty while there is no such client. */
  readonly text = input.required<string>();
  /** The server is being asked. */
  readonly isLooking = input(false);
}
