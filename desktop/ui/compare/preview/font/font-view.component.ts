import { Component, DestroyRef, inject, input, resource } from '@angular/core';
import { loadFile } from '../../../core/index.ts';

const SIZES = [72, 48, 32, 24, 16];
const SAMPLE = 'The quick brown fox jumps over the lazy dog';
const LETTERS = ['ABCDEFGHIJKLMNOPQRSTUVWXYZ', 'abcdefghijklmnopqrstuvwxyz', '0123456789 &?!.,:;()“”@€%'];

/** Each font gets a name of its own: two files may call theirs alike. */
let loadedFonts = 0;

/** Shows what the letters of a font look like. */
@Component({
  selector: 'font-view',
  template: `
    @if (font.hasValue()) {
      <div [style.font-family]="font.value().family">
        @for (line of letters; track line) {
          <p class="letters">{{ line }}</p>
        }
        @for (size of sizes; track size) {
          <p [style.font-size.px]="size">{{ sample }}</p>
        }
      </div>
    } @else if (font.error()) {
      <p class="failed" role="alert">This font can't be shown.</p>
    }
  `,
  styles: `
    :host {
      display: grid;
      padding: var(--space-section);
      overflow: auto;
      user-select: text;
    }
    div {
      align-self: center;
    }
    p {
      margin-bottom: var(--space-group);
      /* White or black, whichever reads better on the chosen background. */
      color: oklch(from var(--behind, black) clamp(0, (0.7 - l) * 1000, 1) 0 0);
      line-height: 1.25;
    }
    .letters {
      overflow-wrap: anywhere;
      margin-bottom: var(--space);
      font-size: 28px;
    }
    .failed {
      place-self: center;
      color: var(--text-quiet);
    }
  `,
})
export class FontViewComponent {
  readonly path = input.required<string>();

  protected readonly sizes = SIZES;
  protected readonly sample = SAMPLE;
  protected readonly letters = LETTERS;
  protected readonly font = resource({
    params: () => this.path(),
    loader: async ({ params, abortSignal }) => {
      const font = new FontFace(`previewed-${++loadedFonts}`, (await loadFile(params)) as BufferSource);
      await font.load();
      if (!abortSignal.aborted) document.fonts.add(font);
      return font;
    },
  });

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      if (this.font.hasValue()) document.fonts.delete(this.font.value());
    });
  }
}
