import type { MatDialog } from '@angular/material/dialog';
import { openDialog } from '../../core/index.ts';
import type { DiffModalData } from './diff-modal.component.ts';

/** Shows the files of one comparison; resolves when the dialog has closed, however it was closed. */
export async function openDiffModal(dialog: MatDialog, data: DiffModalData): Promise<void> {
  const { DiffModalComponent } = await import('./diff-modal.component.ts');
  await openDialog(dialog, DiffModalComponent, data, {
    autoFocus: data.files.length ? '.file-row[aria-selected="true"]' : 'dialog',
    width: '90vw',
    height: '90vh',
    maxHeight: '90vh',
    panelClass: 'rounded-dialog',
  });
}
