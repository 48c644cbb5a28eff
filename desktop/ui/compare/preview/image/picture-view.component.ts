import { Component, computed, effect, inject, input, output, signal } from '@angular/core';
import { ContentAddresses, type PictureAddress, type ShownFile } from '../content-addresses.ts';
import { type ViewerNews, ViewerNewsComponent } from '../viewer-news.component.ts';

/** The window takes seconds for more, and has an end not far beyond. */
const MOST_PIXELS = 64 * 2 ** 20;

/** A picture on the page, and the size that it has in its file, when that is known. */
export interface ShownPicture {
  element: HTMLImageElement;
  size: PictureAddress['size'];
}

const drawing: ViewerNews = { text: 'Drawing…' };
const failed: ViewerNews = {
  text: "This picture can't be shown.",
  reason: 'The file is damaged, or drawing it takes too much time or memory.',
};

/** Shows a picture whole. What the window can't draw, or would take too long for, the daemon draws. */
@Component({
  selector: 'picture-view',
  imports: [ViewerNewsComponent],
  template: `
    <!-- A picture that was saved anew takes the place of the last one without a gap. -->
    @for (shown of address() ? [address()!] : []; track shown.isDrawn) {
      <img
        [attr.crossorigin]="shown.isDrawn ? 'anonymous' : null"
        [src]="shown.url"
        [alt]="alt()"
        [hidden]="news() === failed"
        [style.filter]="filter()"
        (load)="onLoad($event)"
        (error)="onError()"
      />
    }
    @if (news(); as said) {
      <viewer-news [class.later]="said !== failed" [news]="said" />
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template: minmax(0, 1fr) / minmax(0, 1fr);
    }
    :host > * {
      grid-area: 1 / 1;
    }
    img {
      width: 100%;
      height: 100%;
      object-fit: contain;
    }
    /* Most pictures are there at once. */
    .later {
      animation: appear 0s 0.5s both;
    }
    @keyframes appear {
      from {
        visibility: hidden;
      }
    }
  `,
})
export class PictureViewComponent {
  readonly file = input.required<ShownFile>();
  readonly alt = input('');
  readonly filter = input('');
  readonly shown = output<ShownPicture>();

  private readonly addresses = inject(ContentAddresses);
  protected readonly address = signal<PictureAddress | null>(null);
  private readonly state = signal<'loading' | 'shown' | 'failed'>('loading');
  protected readonly failed = failed;
  protected readonly news = computed(() => {
    if (this.state() === 'failed') return failed;
    return this.state() === 'loading' && this.address()?.isDrawn ? drawing : null;
  });

  constructor() {
    effect((onCleanup) => {
      let isWanted = true;
      const address = this.addresses.ofPicture(this.file());
      void address.then((found) => isWanted && this.show(found));
      onCleanup(() => {
        isWanted = false;
        void address.then(({ release }) => release());
      });
    });
  }

  private show(address: PictureAddress): void {
    this.state.set('loading');
    this.address.set(address);
  }

  protected onLoad({ target }: Event): void {
    const element = target as HTMLImageElement;
    const { isDrawn, size } = this.address()!;
    const natural = { width: element.naturalWidth, height: element.naturalHeight };
    if (!isDrawn && natural.width * natural.height > MOST_PIXELS) return this.letDraw(natural);
    this.state.set('shown');
    this.shown.emit({ element, size: isDrawn ? size : natural });
  }

  protected onError(): void {
    if (this.address()!.isDrawn) this.state.set('failed');
    else this.letDraw();
  }

  private letDraw(size?: PictureAddress['size']): void {
    this.show(this.addresses.ofDrawn(this.file(), size));
  }
}
