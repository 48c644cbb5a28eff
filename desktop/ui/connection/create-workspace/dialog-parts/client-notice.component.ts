import { Component, input } from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { tablerExclamationCircle } from '@ng-icons/tabler-icons';

/** Tells of the client workspace that lives at the chosen location. */
@Component({
  selector: 'orvik-client-notice',
  imports: [NgIcon],
  viewProviders: [provideIcons({ tablerExclamationCircle })],
  host: { role: 'status' },
  template: `
    @if (text()) {
      <div class="notice" [id]="'id-orvik-' + dialog() + '-comparable-client-info'">
        <ng-icon class="icon" name="tablerExclamationCircle" />
        <p>{{ text() }}</p>
      </div>
    }
  `,
  styleUrl: './notice.css',
})
export class ClientNoticeComponent {
  /** The dialog's own part of its element ids. */
  readonly dialog = input.required<string>();
  /** Empty while there is no such client. */
  readonly text = input.required<string>();
}
