import type { MatDialog } from '@angular/material/dialog';
import { openDialog } from '../../core/index.ts';

export interface VersionViewModalData {
  title?: string;
}

/** Shows the version that is selected in `VersionViewStateService`; resolves when the dialog has closed. */
export async function openVersionViewModal(
  dialog: MatDialog,
  data: VersionViewModalData,
): Promise<{ proceed: boolean } | undefined> {
  const { VersionViewModalComponent } = await import('./version-view-modal.component.ts');
  return openDialog(dialog, VersionViewModalComponent, data, {
    ariaLabel: data.title || 'Files of an older version',
    width: '87.5vw',
    maxWidth: '87.5vw',
    height: '87.5vh',
    maxHeight: '87.5vh',
    panelClass: 'rounded-dialog',
  });
}
