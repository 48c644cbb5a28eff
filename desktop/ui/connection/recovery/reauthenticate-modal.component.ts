import type { MatDialog } from '@angular/material/dialog';

export interface ReauthenticateModalData {
  xqport: string;
  xquser: string;
  xqclient?: string;
  reason: string;
  errorMessage: string;
}

export interface ReauthenticateModalResult {
  proceed: boolean;
  password: string;
  sso: boolean;
}

/** Nobody can be asked yet, so nobody signs in again. */
export async function openReauthenticateModal(
  _dialog: MatDialog,
  _data: ReauthenticateModalData,
): Promise<ReauthenticateModalResult | undefined> {
  return undefined;
}
