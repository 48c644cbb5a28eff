import { Component, computed, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { inOneLine } from './cut-middle.ts';
import { FileNameDirective } from './file-name.directive.ts';

const FOLDER = /^.*[\\/]/s;

/** A path that gives up the beginning of its folders first, as the last one tells where a file belongs. */
@Component({
  selector: 'orvik-file-path',
  imports: [FileNameDirective],
  hostDirectives: [{ directive: MatTooltip, inputs: ['matTooltip: path', 'matTooltipShowDelay'] }],
  host: { class: 'path sensitive-data' },
  template: `<span class="path-folder"><bdi>{{ folder() }}</bdi></span
    ><span class="path-name" [fileName]="name()"></span>`,
  styles: `
    .path-folder {
      flex-basis: var(--folder-width, auto);
      direction: rtl;
    }
  `,
})
export class FilePathComponent {
  readonly path = input.required<string>();
  protected readonly folder = computed(() => inOneLine(FOLDER.exec(this.path())?.[0] ?? ''));
  protected readonly name = computed(() => this.path().slice(this.folder().length));
}
