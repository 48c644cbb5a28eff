import type { MatDialog } from '@angular/material/dialog';
import { DIALOG_WIDTH_WIDE, openDialog } from '../../core/index.ts';

export interface SyncModalData {
  /** The workspace folder. */
  cwd: string;
  /** A changelist or label; empty for single files. */
  change: string;
  /** Whether the whole workspace is meant, or the files of `patterns`. */
  syncToLabel: boolean;
  patterns: string[];
  /** Takes each pattern for a folder. */
  dir?: boolean;
  rev?: string;
}

export interface SyncModalResult {
  proceed: boolean;
  force: boolean;
  rebase: boolean;
}

/** Shows what a sync would bring, and asks whether it is wanted; nothing when the dialog was dismissed. */
export async function openSyncModal(dialog: MatDialog, data: SyncModalData): Promise<SyncModalResult | undefined> {
  const { SyncModalComponent } = await import('./sync-modal.component.ts');
  return openDialog(dialog, SyncModalComponent, data, { width: DIALOG_WIDTH_WIDE });
}
