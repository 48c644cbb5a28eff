import { OverlayKeyboardDispatcher, type OverlayRef } from '@angular/cdk/overlay';
import { inject, Injectable, type Provider } from '@angular/core';
import { MatDialog } from '@angular/material/dialog';
import { MAT_TOOLTIP_DEFAULT_OPTIONS } from '@angular/material/tooltip';
import type { Subject } from 'rxjs';

/** The Escape key closes a dialog at once. A tooltip that shows in there would take the key for itself. */
@Injectable()
class DialogsBeforeTooltips extends OverlayKeyboardDispatcher {
  private readonly dialog = inject(MatDialog);

  protected override canReceiveEvent<T>(overlay: OverlayRef, event: Event, stream: Subject<T>): boolean {
    const isTooltip = overlay.overlayElement.classList.contains('mat-mdc-tooltip-panel');
    const isInTheWay = isTooltip && this.dialog.openDialogs.at(-1)?.disableClose === false;
    return !isInTheWay && super.canReceiveEvent(overlay, event, stream);
  }
}

export const provideTooltips = (): Provider => [
  { provide: OverlayKeyboardDispatcher, useClass: DialogsBeforeTooltips },
  {
    provide: MAT_TOOLTIP_DEFAULT_OPTIONS,
    useValue: {
      position: 'below',
      showDelay: 150,
      hideDelay: 0,
      touchendHideDelay: 0,
      disableTooltipInteractivity: true,
    },
  },
];
