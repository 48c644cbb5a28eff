import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef, type MatDialog } from '@angular/material/dialog';
import { AppButtonComponent, DialogFrameComponent, openDialog } from '../../core/index.ts';
import { NoticeComponent } from '../dialog-parts/notice.component.ts';
import { SecretFieldComponent } from '../dialog-parts/secret-field.component.ts';
import type { ServerUser } from '../servers/known-servers.ts';

export interface UpdatePasswordModalData extends ServerUser {
  title: string;
  /** May carry simple markup, as may the error. */
  infoMessage?: string;
  errorMessage?: string;
  /** Whether the server wants to see the old password too. */
  requireCurrent: boolean;
}

export interface UpdatePasswordModalResult {
  proceed: boolean;
  currentPassword: string;
  newPassword: string;
}

@Component({
  selector: 'app-update-password-modal',
  imports: [AppButtonComponent, DialogFrameComponent, NoticeComponent, SecretFieldComponent],
  templateUrl: './update-password-modal.component.html',
})
export class UpdatePasswordModalComponent {
  protected readonly data = inject<UpdatePasswordModalData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, UpdatePasswordModalResult>>(MatDialogRef);
  protected readonly currentPassword = signal('');
  protected readonly newPassword = signal('');
  protected readonly confirmPassword = signal('');
  /** The confirmation follows, so that people can compare. */
  protected readonly isNewVisible = signal(false);
  protected readonly showCurrentError = signal(false);
  protected readonly showNewError = signal(false);
  protected readonly showConfirmError = signal(false);

  protected onSubmit(): void {
    if (!this.validate()) {
      const wrong = this.showCurrentError() ? 'current' : this.showNewError() ? 'new' : 'confirm';
      return document.getElementById(`id-orvik-update-password-modal-clickable-${wrong}-input`)?.focus();
    }
    const currentPassword = this.data.requireCurrent ? this.currentPassword() : '';
    this.dialogRef.close({ proceed: true, currentPassword, newPassword: this.newPassword() });
  }

  protected onCancel(): void {
    this.dialogRef.close({ proceed: false, currentPassword: '', newPassword: '' });
  }

  private validate(): boolean {
    this.showCurrentError.set(this.data.requireCurrent && !this.currentPassword());
    this.showNewError.set(!this.newPassword());
    this.showConfirmError.set(this.confirmPassword() !== this.newPassword());
    return !(this.showCurrentError() || this.showNewError() || this.showConfirmError());
  }
}

/** Asks for a new password; resolves with nothing when the dialog was dismissed. */
export function openUpdatePasswordModal(
  dialog: MatDialog,
  data: UpdatePasswordModalData,
): Promise<UpdatePasswordModalResult | undefined> {
  return openDialog(dialog, UpdatePasswordModalComponent, data, { autoFocus: 'input' });
}
