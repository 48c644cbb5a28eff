import { Component, DestroyRef, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { MatDialogRef } from '@angular/material/dialog';
import { VersionViewStateService } from './version-view-state.service.ts';
import { VersionViewComponent } from './version-view.component.ts';

/** Shows the selected version over the workspace. */
@Component({
  selector: 'app-version-view-modal',
  imports: [VersionViewComponent],
  template: '<versionview />',
  styles: `
    :host {
      display: block;
      height: 100%;
      border-radius: var(--round-dialog);
      overflow: hidden;
    }
  `,
})
export class VersionViewModalComponent {
  constructor() {
    const dialogRef = inject<MatDialogRef<unknown, { proceed: boolean }>>(MatDialogRef);
    const versionViewStateService = inject(VersionViewStateService);
    versionViewStateService.markOpen(true);
    inject(DestroyRef).onDestroy(() => versionViewStateService.markOpen(false));
    versionViewStateService.onCloseVersionView$
      .pipe(takeUntilDestroyed())
      .subscribe(() => dialogRef.close({ proceed: true }));
    dialogRef
      .backdropClick()
      .pipe(takeUntilDestroyed())
      .subscribe(() => versionViewStateService.closeVersionViewWindow());
  }
}
