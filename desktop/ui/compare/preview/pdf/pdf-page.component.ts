import {
  afterNextRender,
  Component,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import type { PageSize, TextRun } from './pdf-messages.ts';
import type { PdfReader } from './pdf-reader.ts';

/** As much as the picture of a page may take, however large it is shown. */
const MOST_PIXELS = 24 * 2 ** 20;

/** One page of a PDF, drawn while it is on the screen or near. Its text lies over the picture, unseen, to be selected. */
@Component({
  selector: 'pdf-page',
  host: { role: 'group', '[attr.aria-label]': '"Page " + (number() + 1)' },
  template: `
    <canvas #canvas></canvas>
    <svg [attr.viewBox]="'0 0 ' + size().width + ' ' + size().height" preserveAspectRatio="none">
      @for (run of text(); track $index) {
        <text
          lengthAdjust="spacingAndGlyphs"
          [attr.x]="run.x * size().width"
          [attr.y]="(run.y + run.height * 0.8) * size().height"
          [attr.textLength]="run.width * size().width"
          [attr.font-size]="run.height * size().height"
        >
          {{ run.text }}
        </text>
      }
    </svg>
  `,
  styles: `
    :host {
      display: grid;
      grid-template: minmax(0, 1fr) / minmax(0, 1fr);
      background: white;
    }
    :host > * {
      width: 100%;
      height: 100%;
      grid-area: 1 / 1;
    }
    text {
      fill: transparent;
      cursor: text;
      user-select: text;
    }
    text::selection {
      fill: transparent;
      background: rgb(from var(--selection) r g b / 40%);
    }
  `,
})
export class PdfPageComponent {
  readonly reader = input.required<PdfReader>();
  readonly number = input.required<number>();
  readonly size = input.required<PageSize>();

  protected readonly text = signal<TextRun[]>([]);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
  private isNear = false;
  private drawnWidth = 0;

  constructor() {
    const near = new IntersectionObserver(
      (entries) => {
        this.isNear = entries.at(-1)!.isIntersecting;
        void this.draw();
      },
      { scrollMargin: '50% 0px' },
    );
    effect(() => {
      this.size(); // comes anew with a new state of the document
      this.drawnWidth = -1;
      untracked(() => void this.draw());
    });
    const size = new ResizeObserver(() => void this.draw());
    const observers = [near, size];
    afterNextRender(() => observers.forEach((observer) => observer.observe(this.element)));
    inject(DestroyRef).onDestroy(() => observers.forEach((observer) => observer.disconnect()));
  }

  private async draw(): Promise<void> {
    const { clientWidth, clientHeight } = this.element;
    const scale = Math.min(devicePixelRatio, Math.sqrt(MOST_PIXELS / (clientWidth * clientHeight)));
    const [width, height] = [clientWidth, clientHeight].map((length) => Math.max(1, Math.round(length * scale)));
    const wanted = this.isNear ? width! : 0;
    if (wanted === this.drawnWidth) return;
    this.drawnWidth = wanted;
    const isWanted = (): boolean => this.drawnWidth === wanted;
    // A page that can't be drawn stays white; the others show.
    const drawn = wanted ? await this.reader().draw(this.number(), width!, height!, isWanted) : null;
    if (!isWanted()) return;
    const canvas = this.canvas().nativeElement.getContext('bitmaprenderer')!;
    canvas.transferFromImageBitmap(drawn?.picture ?? null);
    this.text.set(drawn?.text ?? []);
  }
}
