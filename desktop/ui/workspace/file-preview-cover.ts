import { afterNextRender, computed, inject, Injectable, Injector, resource, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { loadFilePreview } from '../compare/index.ts';
import { FilePreviewStateService } from '../core/index.ts';

/** The preview of a file, which covers the working screen while it is open. */
@Injectable()
export class FilePreviewCover {
  private readonly injector = inject(Injector);
  private readonly isOpen = signal(false);
  /** Stays loaded for the next file. */
  private readonly loaded = resource({ params: () => this.isOpen() || undefined, loader: loadFilePreview });
  private focused: Element | null = null;

  /** What covers the screen, if anything does. */
  readonly component = computed(() => (this.isOpen() && this.loaded.hasValue() ? this.loaded.value() : undefined));

  constructor() {
    const state = inject(FilePreviewStateService);
    this.isOpen.set(state.isOpen());
    state.onOpenFilePreview$.pipe(takeUntilDestroyed()).subscribe(() => {
      if (!this.isOpen()) this.focused = document.activeElement;
      this.isOpen.set(true);
    });
    state.onCloseFilePreview$.pipe(takeUntilDestroyed()).subscribe(() => {
      this.isOpen.set(false);
      afterNextRender(() => this.giveBackFocus(), { injector: this.injector });
    });
  }

  /** The keyboard goes on where it was before. */
  private giveBackFocus(): void {
    if (this.focused instanceof HTMLElement && document.activeElement === document.body) this.focused.focus();
    this.focused = null;
  }
}
