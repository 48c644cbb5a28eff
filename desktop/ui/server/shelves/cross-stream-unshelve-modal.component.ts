import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { AppButtonComponent, DialogFrameComponent } from '../../core/index.ts';
import type { CrossStreamUnshelveData } from './open-shelve-modals.ts';

/** Which stream the files of a shelf belong to, when it isn't the one of the workspace. */
@Component({
  selector: 'app-cross-stream-unshelve-modal',
  imports: [AppButtonComponent, DialogFrameComponent],
  template: `
    <orvik-dialog-frame
      id="cross-stream-unshelve-modal"
      heading="Unshelving from different stream"
      headingId="id-orvik-cross-stream-unshelve-text-title"
      closeId="id-orvik-cross-stream-unshelve-clickable-close"
      cancelId="id-orvik-cross-stream-unshelve-clickable-cancel"
      (dismiss)="dialogRef.close()"
    >
      <p class="dialog-text" id="id-orvik-cross-stream-unshelve-comparable-description">
        Shelf <code class="sensitive-data">&#64;{{ data.shelfCl }}</code> was created on a different stream than your
        current workspace (<code class="sensitive-data">{{ data.currentStream }}</code>). Pick the source stream to map
        files from.
      </p>
      <label>
        <span class="label">From stream</span>
        <span class="select">
          <select
            #from
            id="id-orvik-cross-stream-unshelve-clickable-stream-select"
            class="field sensitive-data"
            (change)="selectedStream.set(from.value)"
          >
            @if (!data.detectedStream) {
              <option value=""></option>
            }
            @for (stream of data.availableStreams; track stream) {
              <option [value]="stream" [selected]="stream === selectedStream()">{{ stream }}</option>
            }
          </select>
        </span>
      </label>
      <p class="dialog-text" id="id-orvik-cross-stream-unshelve-comparable-default-cl-note">
        Cross-stream unshelves always land in the <strong>default changelist</strong>.
      </p>
      <orvik-button
        dialogConfirm
        id="id-orvik-cross-stream-unshelve-clickable-confirm"
        label="Unshelve"
        [disabled]="!selectedStream()"
        (click)="dialogRef.close({ stream: selectedStream() })"
      />
    </orvik-dialog-frame>
  `,
})
export class CrossStreamUnshelveModalComponent {
  protected readonly data = inject<CrossStreamUnshelveData>(MAT_DIALOG_DATA);
  protected readonly dialogRef = inject<MatDialogRef<unknown, { stream: string }>>(MatDialogRef);
  protected readonly selectedStream = signal(this.data.detectedStream);
}
