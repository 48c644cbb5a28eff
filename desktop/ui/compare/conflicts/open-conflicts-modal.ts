import type { MatDialog } from '@angular/material/dialog';
import { openDialog } from '../../core/index.ts';

export interface ConflictsModalData {
  title: string;
  description: string;
  /** The workspace folder. */
  cwd: string;
  /** Narrows the list to a numbered changelist; anything else lists every conflict. */
  cl?: string | number;
}

export interface ConflictsResult {
  resolvedAllConflicts: boolean;
}

/** Lets a person settle what the server holds for resolve; nothing when the dialog was dismissed. */
export async function openConflictsModal(
  dialog: MatDialog,
  data: ConflictsModalData,
): Promise<ConflictsResult | undefined> {
  const { ConflictsModalComponent } = await import('./conflicts-modal.component.ts');
  return openDialog(dialog, ConflictsModalComponent, data, {
    width: '90vw',
    height: '90vh',
    maxHeight: '90vh',
    panelClass: 'ovk-dialog',
  });
}
