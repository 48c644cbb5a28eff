import { inject, Injectable } from '@angular/core';
import { MatDialog } from '@angular/material/dialog';
import { openDialog } from '../../core/index.ts';

/** The dialogs of the application menu. Each is loaded when it is first asked for. */
@Injectable({ providedIn: 'root' })
export class ModalService {
  private readonly dialog = inject(MatDialog);

  /** Half the window is enough for a text that is copied more often than read, unless the window is low. */
  async openHelpUsDiagnoseDialog(): Promise<void> {
    const { DiagnoseModalComponent } = await import('./diagnose-modal.ts');
    await openDialog(this.dialog, DiagnoseModalComponent, undefined, { maxHeight: 'max(50vh, 360px)' });
  }

  async openAboutDialog(): Promise<void> {
    const { AboutDialogComponent } = await import('./about-dialog.component.ts');
    await openDialog(this.dialog, AboutDialogComponent, undefined, {
      width: '550px',
      height: '350px',
      backdropClass: ['cdk-overlay-dark-backdrop', 'backdrop-class'],
      panelClass: 'about-dialog-container',
    });
  }
}
