import { Component, input } from '@angular/core';
import { PreviewType, toFileUrl } from '../core/index.ts';
import * as film from './film.ts';

/**
 * What a grid shows of a file: its picture, or the film or sound itself. Those come from anybody, and this page may do much:
 * nothing of them is read here before somebody points at them.
 */
@Component({
  selector: 'orvik-item-picture',
  host: { class: 'picture', '[class.symbol]': 'isSymbol()' },
  template: `
    @switch (previewType()) {
      @case (PreviewType.VIDEO) {
        <video
          preload="none"
          loop
          [muted]="true"
          [poster]="thumb()"
          [src]="toFileUrl(path())"
          (mouseenter)="film.play($event)"
          (mousemove)="film.scrub($event)"
          (mouseleave)="film.pause($event)"
        ></video>
      }
      @case (PreviewType.AUDIO) {
        <audio controls controlsList="nodownload noremoteplayback" preload="none" [src]="toFileUrl(path())"></audio>
      }
      @default {
        <img decoding="async" [alt]="kind()" [src]="thumb()" />
      }
    }
  `,
})
export class ItemPictureComponent {
  readonly previewType = input.required<PreviewType>();
  readonly path = input.required<string>();
  readonly thumb = input.required<string>();
  /** What the picture says besides the name. */
  readonly kind = input('');
  /** The picture shows a kind of item, not the item itself. */
  readonly isSymbol = input.required<boolean>();
  protected readonly PreviewType = PreviewType;
  protected readonly toFileUrl = toFileUrl;
  protected readonly film = film;
}
