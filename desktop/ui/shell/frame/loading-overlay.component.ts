import { Component, computed, effect, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { MatDialog } from '@angular/material/dialog';
import { take } from 'rxjs';
import { AppButtonComponent, KeyboardKeeper, LoadingOverlayService } from '../../core/index.ts';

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
    // What is covered loses the keyboard focus; people go on where they were, also if a question comes next.
    const isVisible = computed(() => this.state().visible);
    const keyboard = inject(KeyboardKeeper);
    const dialogsClosed = inject(MatDialog).afterAllClosed.pipe(take(1));
    const bringBack = (): unknown => setTimeout(() => keyboard.bringBack());
    effect(() => {
      if (!isVisible()) setTimeout(() => dialogsClosed.subscribe(bringBack));
    });
  }

  protected onCancel(handler: (() => void) | null): void {
    handler?.();
  }
}
