import {
  afterRenderEffect,
  Component,
  DestroyRef,
  effect,
  type ElementRef,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { NgIcon, provideIcons } from '@ng-icons/core';
import { phosphorCircleNotch } from '@ng-icons/phosphor-icons/regular';
import { tablerAlertTriangle, tablerBinary, tablerFileText, tablerList } from '@ng-icons/tabler-icons';
import { errorToMessage } from '../../backend/index.ts';
import {
  type AddressedText,
  type DiffEditor,
  type DiffEditorOptions,
  DiffEditors,
  whitespaceOptions,
} from '../editor/diff-editor.ts';
import { showPicture } from './show-picture.ts';

/** What can be said of a content that is neither text nor a picture that the window draws. */
export interface BinarySide {
  picture: string;
  size: string;
}

/** What stands between the two sides of a file. */
export type Comparison =
  | { state: 'no-selection' | 'loading' | 'too-large' }
  | { state: 'binary'; sides?: readonly (BinarySide | null)[] }
  | { state: 'fetch-failed'; error: string }
  /** A side without a picture has none. */
  | { state: 'image-preview'; mimeType: string; left: Uint8Array | null; right: Uint8Array | null }
  | { state: 'none'; left: AddressedText; right: AddressedText };

/** How a dialog calls what the comparison shows. */
export interface ComparisonWords {
  ids: Record<'loading' | 'no-selection' | 'binary' | 'too-large' | 'fetch-failed', string> &
    Record<'pictures' | 'leftPicture' | 'rightPicture' | 'missing' | 'editor', string>;
  noSelection: string;
  /** What the sides are called where they can't be seen. */
  leftSide: string;
  rightSide: string;
  noLeftPicture: string;
  noRightPicture: string;
}

export type Side = 'left' | 'right';

/** Shows two contents beside each other, or says why that can't be. */
@Component({
  selector: 'orvik-comparison-area',
  imports: [NgIcon],
  viewProviders: [provideIcons({ phosphorCircleNotch, tablerAlertTriangle, tablerBinary, tablerFileText, tablerList })],
  templateUrl: './comparison-area.component.html',
  styleUrl: './comparison-area.component.css',
})
export class ComparisonAreaComponent {
  readonly comparison = input.required<Comparison>();
  readonly words = input.required<ComparisonWords>();
  readonly showWhitespace = input(false);
  readonly wordWrap = input(false);
  /** The right or left side should be on the disk, and isn't. */
  readonly localFileMissing = input(false);
  /** A picture that the window can't draw. */
  readonly pictureFailed = output<Side>();

  private readonly editors = inject(DiffEditors);
  private readonly area = viewChild.required<ElementRef<HTMLElement>>('area');
  private editor: Promise<DiffEditor> | undefined;
  private isDestroyed = false;

  /** One or none for each side. */
  protected readonly pictures = signal<Record<Side, { address: string }[]>>({ left: [], right: [] });
  protected readonly editorFailure = signal('');

  constructor() {
    effect((onCleanup) => {
      const comparison = this.comparison();
      if (comparison.state !== 'image-preview') return;
      const pictureOf = (bytes: Uint8Array | null): { address: string }[] =>
        bytes ? [{ address: URL.createObjectURL(new Blob([bytes as BlobPart], { type: comparison.mimeType })) }] : [];
      const pictures = { left: pictureOf(comparison.left), right: pictureOf(comparison.right) };
      this.pictures.set(pictures);
      onCleanup(() => {
        for (const { address } of Object.values(pictures).flat()) URL.revokeObjectURL(address);
      });
    });
    afterRenderEffect(() => {
      const comparison = this.comparison();
      if (comparison.state === 'none') untracked(() => void this.showTexts(comparison));
      else void this.editor?.then((editor) => editor.clear());
    });
    effect(() => this.setOptions(whitespaceOptions(this.showWhitespace())));
    inject(DestroyRef).onDestroy(() => {
      this.isDestroyed = true;
      void this.editor?.then(
        (editor) => editor.dispose(),
        () => undefined,
      );
    });
  }

  protected showPicture({ target }: Event, side: Side): void {
    const picture = target as HTMLImageElement;
    // Whoever goes on to another file takes the address away that it is read from.
    showPicture(picture).catch(() => picture.isConnected && this.pictureFailed.emit(side));
  }

  private async showTexts(comparison: Comparison & { state: 'none' }): Promise<void> {
    try {
      this.editor ??= this.createEditor();
      const editor = await this.editor;
      if (this.isDestroyed || this.comparison() !== comparison) return;
      editor.setOptions({ originalAriaLabel: this.words().leftSide, modifiedAriaLabel: this.words().rightSide });
      editor.show(comparison.left, comparison.right);
      editor.revealFirstChange();
      this.editorFailure.set('');
    } catch (error) {
      this.editor = undefined;
      this.editorFailure.set(errorToMessage(error));
    }
  }

  private createEditor(): Promise<DiffEditor> {
    return this.editors.create(this.area().nativeElement, {
      renderSideBySide: true,
      automaticLayout: true,
      wordWrap: this.wordWrap() ? 'on' : 'off',
      ...whitespaceOptions(this.showWhitespace()),
    });
  }

  private setOptions(options: DiffEditorOptions): void {
    void this.editor?.then((editor) => editor.setOptions(options));
  }
}
