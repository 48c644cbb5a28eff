import { inject, Injectable } from '@angular/core';
import { MatDialog } from '@angular/material/dialog';
import {
  ErrorCategory,
  ErrorCodeAuth,
  ErrorCodeConnection,
  errorToMessage,
  failedWith,
  type OrvikError,
} from '../../backend/index.ts';
import { escapeMarkup, LoadingOverlayService } from '../../core/index.ts';
import { openGenericModal } from '../../widgets/index.ts';
import { LoginService } from './login.service.ts';
import { openUpdatePasswordModal } from './update-password-modal.component.ts';

/** How a step on the way to a sign-in ended; the error text is empty when it went well. */
export interface LoginStepOutcome {
  errorMessage: string;
  infoMessage?: string;
}

const { ErrorCodeAuth_PasswordExpired, ErrorCodeAuth_PasswordNotSet } = ErrorCodeAuth;
const { ErrorCodeConnection_FirstTimeNeedsTrust, ErrorCodeConnection_TrustChangedWarning } = ErrorCodeConnection;

export const isTrustError = (error: unknown): error is OrvikError =>
  failedWith(
    error,
    ErrorCategory.Connection,
    ErrorCodeConnection_FirstTimeNeedsTrust,
    ErrorCodeConnection_TrustChangedWarning,
  );

export const isPasswordChangeError = (error: unknown): error is OrvikError =>
  failedWith(error, ErrorCategory.Auth, ErrorCodeAuth_PasswordExpired, ErrorCodeAuth_PasswordNotSet);

const DANGER_OF_TRUST =
  ' If you were not expecting this (e.g. a server rebuild or certificate renewal), stop and verify with your administrator before proceeding - trusting now could expose your credentials to an impersonating server.';

/** What a person can do about a sign-in that a server refuses. */
@Injectable({ providedIn: 'root' })
export class LoginRepairs {
  private readonly dialog = inject(MatDialog);
  private readonly loadingOverlayService = inject(LoadingOverlayService);
  private readonly loginService = inject(LoginService);

  /** Resolves with nothing when the person declined. */
  async confirmAndTrust(error: OrvikError, xqport: string, xquser: string): Promise<LoginStepOutcome | undefined> {
    const hasChanged = error.code === ErrorCodeConnection_TrustChangedWarning;
    const answer = await openGenericModal(this.dialog, {
      title: hasChanged ? 'Server Identity Changed' : 'Trust this XQ Server?',
      infoMessage: errorToMessage(error) + (hasChanged ? DANGER_OF_TRUST : ''),
      actions: [{ label: hasChanged ? 'Trust Anyway' : 'Trust', id: 1, buttonType: 'primary' }],
      enterCancels: hasChanged,
    });
    if (!answer?.proceed) return undefined;
    return this.attempt('Trusting XQ Server...', () => this.loginService.trustServer(xqport, xquser, hasChanged));
  }

  async updatePasswordFlow(error: unknown, xqport: string, xquser: string, cwd: string): Promise<LoginStepOutcome> {
    const reason = errorToMessage(error);
    const requireCurrent = failedWith(error, ErrorCategory.Auth, ErrorCodeAuth_PasswordExpired);
    let messages: LoginStepOutcome = { infoMessage: reason, errorMessage: '' };
    for (;;) {
      const answer = await openUpdatePasswordModal(this.dialog, {
        title: 'Update your XQ password',
        infoMessage: escapeMarkup(messages.infoMessage ?? ''),
        errorMessage: escapeMarkup(messages.errorMessage),
        xqport,
        xquser,
        requireCurrent,
      });
      if (!answer?.proceed) return { errorMessage: reason };
      const { currentPassword, newPassword } = answer;
      messages = await this.attempt('Updating password...', () =>
        this.loginService.updatePassword({ cwd, xqport, xquser, currentPassword, newPassword }),
      );
      if (!messages.errorMessage)
        return {
          errorMessage: '',
          infoMessage: 'Your password has been updated. Please sign in with your new password.',
        };
    }
  }

  private async attempt(title: string, step: () => Promise<void>): Promise<LoginStepOutcome> {
    try {
      await this.loadingOverlayService.cover(title, step);
      return { errorMessage: '' };
    } catch (error) {
      return { errorMessage: errorToMessage(error) };
    }
  }
}
