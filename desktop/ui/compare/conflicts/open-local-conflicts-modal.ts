import type { MatDialog } from '@angular/material/dialog';
import { DIALOG_WIDTH_WIDE, openDialog } from '../../core/index.ts';
import type { LocalConflictSet } from '../../backend/index.ts';
import type { ConflictsResult } from './open-conflicts-modal.ts';

export interface LocalConflictsModalData {
  title: string;
  description: string;
  /** The workspace folder. */
  cwd: string;
  /** The set to begin with. */
  selectedConflict?: LocalConflictSet;
}

/** Lets a person settle conflicts of the local versions; nothing when the dialog was dismissed. */
export async function openLocalConflictsModal(
  dialog: MatDialog,
  data: LocalConflictsModalData,
): Promise<ConflictsResult | undefined> {
  const { LocalConflictsModalComponent } = await import('./local-conflicts-modal.component.ts');
  return openDialog(dialog, LocalConflictsModalComponent, data, {
    width: DIALOG_WIDTH_WIDE,
    maxWidth: 'calc(100vw - 32px)',
    panelClass: 'ovk-dialog',
  });
}
