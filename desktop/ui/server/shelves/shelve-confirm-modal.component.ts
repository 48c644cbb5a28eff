import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { AppButtonComponent, DialogFrameComponent } from '../../core/index.ts';
import { FileLinesComponent } from '../../widgets/index.ts';
import { NewChangelistChoiceComponent } from './new-changelist-choice.component.ts';
import type { ShelveConfirmData, ShelveConfirmResult } from './open-shelve-modals.ts';
import { shelvedFileLine } from './shelved-file-line.ts';

/** The files that are about to be shelved. */
@Component({
  selector: 'app-shelve-confirm-modal',
  imports: [AppButtonComponent, DialogFrameComponent, FileLinesComponent, NewChangelistChoiceComponent],
  template: `
    <orvik-dialog-frame
      id="shelve-confirm-modal"
      headingId="id-orvik-shelve-confirm-text-title"
      closeId="id-orvik-shelve-confirm-clickable-close"
      cancelId="id-orvik-shelve-confirm-clickable-cancel"
      [heading]="'Shelve changelist @' + data.cl"
      (dismiss)="cancel()"
    >
      <p class="dialog-text" id="id-orvik-shelve-confirm-comparable-description">
        Review the files about to be shelved. Tick <strong>Add to new changelist</strong> to move them into a fresh
        pending changelist and shelve from there instead.
      </p>
      <span class="label">Files to shelve</span>
      <orvik-file-lines lineId="id-orvik-shelve-confirm-comparable-file-" [files]="data.files" [lineOf]="lineOf" />
      <new-changelist-choice
        toggleId="id-orvik-shelve-confirm-clickable-new-cl-toggle"
        [hintId]="'id-orvik-shelve-confirm-comparable-new-cl-' + (data.requireAddToNewCl ? 'locked-hint' : 'hint')"
        [hint]="hint"
        [locked]="data.requireAddToNewCl"
        [(checked)]="addToNewCl"
      />
      <orvik-button
        dialogConfirm
        id="id-orvik-shelve-confirm-clickable-confirm"
        label="Shelve"
        (click)="dialogRef.close({ addToNewCl: addToNewCl() })"
      />
    </orvik-dialog-frame>
  `,
  styles: `
    .label {
      flex: none;
      margin-bottom: calc(-1 * var(--space));
    }
  `,
})
export class ShelveConfirmModalComponent {
  protected readonly data = inject<ShelveConfirmData>(MAT_DIALOG_DATA);
  protected readonly dialogRef = inject<MatDialogRef<unknown, ShelveConfirmResult>>(MatDialogRef);
  protected readonly lineOf = shelvedFileLine;
  protected readonly addToNewCl = signal(this.data.requireAddToNewCl);
  protected readonly hint = this.data.requireAddToNewCl
    ? "Files in the default changelist must be moved to a numbered changelist before shelving — this option can't be unticked here."
    : 'When ticked, Orvik creates a new pending changelist, moves these files into it, and shelves from the new changelist.';

  protected cancel(): void {
    this.dialogRef.close();
  }
}
