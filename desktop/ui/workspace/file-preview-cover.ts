import { afterNextRender, computed, inject, Injectable, Injector, resource, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { loadFilePreview } from '../compare/index.ts';
import { FilePreviewStateService, KeyboardKeeper, type KeyboardPlace, returnToPlace } from '../core/index.ts';

/** The preview of a file, which covers the working screen while it is open. */
@Injectable()
export class FilePreviewCover {
  private readonly injector = inject(Injector);
  private readonly isOpen = signal(false);
  /** Stays loaded for the next file. */
  private readonly loaded = resource({ params: () => this.isOpen() || undefined, loader: loadFilePreview });
  private readonly keyboardKeeper = inject(KeyboardKeeper);
  private place: KeyboardPlace = [];

  /** What covers the screen, if anything does. */
  readonly component = computed(() => (this.isOpen() && this.loaded.hasValue() ? this.loaded.value() : undefined));

  constructor() {
    const state = inject(FilePreviewStateService);
    this.isOpen.set(state.isOpen());
    state.onOpenFilePreview$.pipe(takeUntilDestroyed()).subscribe(() => {
      if (!this.isOpen()) this.place = this.keyboardKeeper.findPlaceInPage();
      this.isOpen.set(true);
    });
    state.onCloseFilePreview$.pipe(takeUntilDestroyed()).subscribe(() => {
      this.isOpen.set(false);
      // The keyboard goes on where it was before.
      afterNextRender(() => returnToPlace(this.place), { injector: this.injector });
    });
  }
}
