import { Component, input } from '@angular/core';
import { NoticeComponent } from '../../connection/index.ts';

/** Tells of the client workspace that lives at the chosen location. */
@Component({
  selector: 'orvik-client-notice',
  imports: [NoticeComponent],
  host: { role: 'status' },
  template: `
    @if (text()) {
      <orvik-notice [id]="'id-orvik-' + dialog() + '-comparable-client-info'">{{ text() }}</orvik-notice>
    }
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class ClientNoticeComponent {
  /** The dialog's own part of its element ids. */
  readonly dialog = input.required<string>();
  /** Empty while there is no such client. */
  readonly text = input.required<string>();
}
