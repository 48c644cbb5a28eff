import { Component, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { MAT_DIALOG_DATA, MatDialogRef, type MatDialog } from '@angular/material/dialog';
import { filter } from 'rxjs';
import { AppButtonComponent, DialogFrameComponent, openDialog } from '../../core/index.ts';
import { NoticeComponent } from '../dialog-parts/notice.component.ts';
import { SecretFieldComponent } from '../dialog-parts/secret-field.component.ts';
import { LoginService } from '../sign-in/login.service.ts';
import type { SessionIdentity } from './session-remedy.ts';

export interface ReauthenticateModalData extends SessionIdentity {
  /** Why the question comes up. */
  reason: string;
  /** Why the last attempt failed; empty before the first one. */
  errorMessage: string;
}

export interface ReauthenticateModalResult {
  proceed: boolean;
  password: string;
  /** The server's single sign-on is to be used in place of the password. */
  sso: boolean;
  /** Nothing is left to do: the same user has signed in from another window. */
  isSignedIn?: boolean;
}

@Component({
  selector: 'app-reauthenticate-modal',
  imports: [AppButtonComponent, DialogFrameComponent, NoticeComponent, SecretFieldComponent],
  template: `
    <orvik-dialog-frame
      heading="Sign in again"
      closeId="id-orvik-reauth-clickable-close"
      cancelId="id-orvik-reauth-clickable-cancel"
      (dismiss)="onCancel()"
    >
      <orvik-notice>
        <span id="id-orvik-reauth-comparable-reason">{{ data.reason }}</span>
      </orvik-notice>
      @if (data.errorMessage) {
        <orvik-notice [isError]="true">
          <span id="id-orvik-reauth-comparable-error">{{ data.errorMessage }}</span>
        </orvik-notice>
      }
      <dl>
        <dt>Server</dt>
        <dd id="id-orvik-reauth-comparable-port" class="sensitive-data">{{ data.xqport }}</dd>
        <dt>User</dt>
        <dd id="id-orvik-reauth-comparable-user" class="sensitive-data">{{ data.xquser }}</dd>
        @if (data.xqclient) {
          <dt>Workspace</dt>
          <dd id="id-orvik-reauth-comparable-client" class="sensitive-data">{{ data.xqclient }}</dd>
        }
      </dl>
      <orvik-secret-field
        label="Password"
        autocomplete="current-password"
        fieldId="id-orvik-reauth-clickable-password"
        [(value)]="password"
        (entered)="onSignIn()"
      />
      <orvik-button
        dialogConfirm
        buttonType="secondary"
        label="Use SSO"
        id="id-orvik-reauth-clickable-sso"
        (click)="onUseSso()"
      />
      <orvik-button dialogConfirm label="Sign In" id="id-orvik-reauth-clickable-signin" (click)="onSignIn()" />
    </orvik-dialog-frame>
  `,
  styles: `
    dl {
      display: grid;
      grid-template-columns: auto 1fr;
      gap: var(--space-tight) var(--space-group);
      margin: 0;
    }
    dt {
      color: var(--text-quiet);
    }
    dd {
      min-width: 0;
      margin: 0;
      overflow-wrap: anywhere;
      user-select: text;
    }
  `,
})
export class ReauthenticateModalComponent {
  protected readonly data = inject<ReauthenticateModalData>(MAT_DIALOG_DATA);
  private readonly dialogRef = inject<MatDialogRef<unknown, ReauthenticateModalResult>>(MatDialogRef);
  protected readonly password = signal('');

  constructor() {
    const { xqport, xquser } = this.data;
    inject(LoginService)
      .onLoginElsewhere$.pipe(
        filter((session) => session.xqport === xqport && session.xquser === xquser),
        takeUntilDestroyed(),
      )
      .subscribe(() => this.dialogRef.close({ proceed: true, password: '', sso: false, isSignedIn: true }));
  }

  protected onSignIn(): void {
    this.dialogRef.close({ proceed: true, password: this.password(), sso: false });
  }

  protected onUseSso(): void {
    this.dialogRef.close({ proceed: true, password: '', sso: true });
  }

  protected onCancel(): void {
    this.dialogRef.close({ proceed: false, password: '', sso: false });
  }
}

/** Asks a user whose session is lost for the password. Only its buttons close the dialog. */
export function openReauthenticateModal(
  dialog: MatDialog,
  data: ReauthenticateModalData,
): Promise<ReauthenticateModalResult | undefined> {
  return openDialog(dialog, ReauthenticateModalComponent, data, { autoFocus: 'input', disableClose: true });
}
