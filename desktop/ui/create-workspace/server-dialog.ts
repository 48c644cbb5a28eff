import { inject, Injectable, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { errorToMessage, OrvikError } from '../backend/index.ts';
import {
  type CreateWorkspaceDialogData,
  type CreateWorkspaceDialogResult,
  CreateWorkspaceField,
  CreateWorkspaceResultKind,
  type CreateWorkspaceSession,
} from './create-workspace-model.ts';
import { validateCreateWorkspaceSession } from './create-workspace-validation.ts';
import type { DialogProblem } from './dialog-parts/error-banner.component.ts';

/** How a dialog that works with a server begins and ends. Each provides its own. */
@Injectable()
export class ServerDialog {
  readonly data = inject<CreateWorkspaceDialogData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, CreateWorkspaceDialogResult>>(MatDialogRef);
  readonly server = { xqport: this.data.xqport ?? '', xquser: this.data.xquser ?? '' };
  readonly problem = signal<DialogProblem | undefined>(
    this.data.errorMessage ? { message: this.data.errorMessage } : undefined,
  );

  goBack(): void {
    this.dialogRef.close({ kind: CreateWorkspaceResultKind.Back });
  }

  /** Whoever would rather not sign in goes back. */
  fail(error: unknown, tell = (message: string) => this.problem.set({ message })): void {
    if (error instanceof OrvikError && error.cancelledRemedy) this.goBack();
    else tell(errorToMessage(error));
  }

  /** Ends with what was chosen; or says what is wrong with it, and names the field. */
  create(session: CreateWorkspaceSession): CreateWorkspaceField {
    const error = validateCreateWorkspaceSession(session);
    this.problem.set(error && { message: error.message, isAboutNames: error.field === CreateWorkspaceField.Name });
    if (!error) this.dialogRef.close({ kind: CreateWorkspaceResultKind.Create, session });
    return error?.field ?? CreateWorkspaceField.None;
  }

  /** Ends with a workspace that only needs to be opened. */
  adopt(session: CreateWorkspaceSession): void {
    this.dialogRef.close({ kind: CreateWorkspaceResultKind.Adopt, session });
  }
}
