import { Component, computed, effect, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { MatDialog } from '@angular/material/dialog';
import { take } from 'rxjs';
import { AppButtonComponent, KeyboardKeeper, LoadingOverlayService, returnToPlace } from '../../core/index.ts';

/** Covers the window while a long operation runs. */
@Component({
  selector: 'orvik-loading-overlay',
  imports: [AppButtonComponent],
  templateUrl: './loading-overlay.component.html',
  styleUrl: './loading-overlay.component.css',
})
export class LoadingOverlayComponent {
  private readonly loadingOverlayService = inject(LoadingOverlayService);
  protected readonly state = toSignal(this.loadingOverlayService.getState(), {
    initialValue: this.loadingOverlayService.getStateSnapshot(),
  });
  protected readonly progressPercent = computed(() => {
    const { progress } = this.state();
    return progress === null ? null : Math.round(100 * progress);
  });
  protected readonly progressAriaText = computed(() =>
    this.progressPercent() === null ? 'Working' : `${this.progressPercent()}%`,
  );

  constructor() {
    // What is covered loses the keyboard focus; whoever works by keyboard goes on where they were.
    const isVisible = computed(() => this.state().visible);
    const keyboard = inject(KeyboardKeeper);
    const dialogsClosed = inject(MatDialog).afterAllClosed.pipe(take(1));
    // Where a question came next, people may have answered by mouse: they get nothing else in place of what has gone.
    const bringBackExactly = (): void => returnToPlace(keyboard.findPlaceInPage().slice(0, 1));
    effect(() => {
      if (isVisible()) return;
      setTimeout(() => {
        keyboard.bringBack();
        dialogsClosed.subscribe(() => setTimeout(bringBackExactly));
      });
    });
  }

  protected onCancel(handler: (() => void) | null): void {
    handler?.();
  }
}
