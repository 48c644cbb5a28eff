import type { ConnectedPosition, OverlayRef } from '@angular/cdk/overlay';
import type { TemplateRef, Type } from '@angular/core';
import { Subject, type Observable } from 'rxjs';

export type PopoverContent = string | TemplateRef<unknown> | Type<unknown>;

export interface PopoverOptions<D = unknown> {
  origin: HTMLElement;
  /** A text is shown as HTML, cleaned of scripts. */
  content: PopoverContent;
  data?: D;
  width?: number | string;
  height?: number | string;
  position?: ConnectedPosition[];
  offsetX?: number;
  offsetY?: number;
}

export interface PopoverCloseEvent {
  type: 'close' | 'backdropClick';
  data?: unknown;
}

/** An open popover; whatever it shows can inject this to close it. */
export class PopoverRef<D = unknown> {
  readonly content: PopoverContent;
  readonly data: D | undefined;
  private readonly overlay: OverlayRef;
  private readonly closed = new Subject<PopoverCloseEvent>();
  readonly afterClosed$: Observable<PopoverCloseEvent> = this.closed;

  constructor(overlay: OverlayRef, content: PopoverContent, data?: D) {
    this.overlay = overlay;
    this.content = content;
    this.data = data;
    overlay.backdropClick().subscribe(() => this.end({ type: 'backdropClick' }));
    overlay.keydownEvents().subscribe((event) => {
      if (event.key === 'Escape') this.end({ type: 'close' });
    });
  }

  close(data?: unknown): void {
    this.end({ type: 'close', data });
  }

  private end(event: PopoverCloseEvent): void {
    if (!this.overlay.hasAttached()) return; // closed before
    this.overlay.dispose();
    this.closed.next(event);
    this.closed.complete();
  }
}
