import {
  afterNextRender,
  Component,
  DestroyRef,
  effect,
  type ElementRef,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { errorToMessage } from '../../../backend/index.ts';
import { formatBytes, loadFile, statPath, toFileUrl } from '../../../core/index.ts';
import { decodeText } from '../../diff/content-tests.ts';
import { type TextEditor, TextEditors } from '../../editor/text-editor.ts';
import { hasFocusAround } from '../takes-focus.directive.ts';

/** Beyond this the editor takes seconds to open, and as many to scroll. */
const MAX_VIEWED_BYTES = 50 * 2 ** 20;

async function readText(path: string): Promise<string> {
  if ((await statPath(path)).size <= MAX_VIEWED_BYTES) return decodeText(await loadFile(path));
  return [
    'Oops, your file size exceeds the maximum supported',
    `    size of ${formatBytes(MAX_VIEWED_BYTES)} for the built-in text editor.`,
    '',
    '    Please use an external editor to view the file.',
  ].join('\n');
}

/** Shows one text to read. */
@Component({
  selector: 'text-view',
  template: `
    <div #area></div>
    @if (textEditorFailed()) {
      <p id="id-orvik-filepreview-comparable-text-preview-error" role="alert">Couldn't open this file for preview.</p>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template: minmax(0, 1fr) / minmax(0, 1fr);
      width: 100%;
      height: 100%;
    }
    :host > * {
      grid-area: 1 / 1;
    }
    p {
      place-self: center;
      color: var(--text-quiet);
    }
  `,
})
export class TextViewComponent {
  readonly path = input.required<string>();
  /** Another number asks to read the file again. */
  readonly changed = input(0);

  protected readonly textEditorFailed = signal(false);
  private readonly editors = inject(TextEditors);
  private readonly area = viewChild.required<ElementRef<HTMLElement>>('area');
  private editor: TextEditor | undefined;
  private isDestroyed = false;

  constructor() {
    afterNextRender(() => this.loadTextEditor());
    effect(() => {
      if (this.changed()) untracked(() => void this.readAgain());
    });
    inject(DestroyRef).onDestroy(() => {
      this.isDestroyed = true;
      this.editor?.dispose();
    });
  }

  private async readAgain(): Promise<void> {
    const text = await readText(this.path()).catch(errorToMessage);
    if (!this.isDestroyed) this.editor?.change(text);
  }

  private async loadTextEditor(): Promise<void> {
    const path = this.path();
    const text = await readText(path).catch(errorToMessage);
    if (this.isDestroyed) return;
    try {
      this.editor = await this.editors.create(this.area().nativeElement, { text, address: toFileUrl(path) });
      if (this.isDestroyed) this.editor.dispose();
      else if (hasFocusAround(this.area().nativeElement)) this.editor.focus();
    } catch (error) {
      this.textEditorFailed.set(true);
      console.warn(`Failed to open text preview for ${path}: ${errorToMessage(error)}`);
    }
  }
}
