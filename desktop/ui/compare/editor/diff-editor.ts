import { inject, Injectable } from '@angular/core';
import type { editor as monaco } from 'monaco-editor/editor.js';
import { PopupMenuService } from '../../core/index.ts';
import { type EditorBundle, loadEditor } from './load-editor.ts';
import { offerReadingMenu } from './reading-menu.ts';
import { readingOptions } from './reading-options.ts';

export type DiffEditorOptions = monaco.IStandaloneDiffEditorConstructionOptions;

/** A text under an address, whose ending tells the editor the language. */
export interface AddressedText {
  text: string;
  address: string;
}

/** How an editor draws blanks and tabs. */
export const whitespaceOptions = (shown: boolean): DiffEditorOptions => ({ renderWhitespace: shown ? 'all' : 'none' });

/** What all comparisons of texts have in common. */
const usualOptions: DiffEditorOptions = {
  ...readingOptions,
  useInlineViewWhenSpaceIsLimited: false,
  // An indented line can mean something else.
  ignoreTrimWhitespace: false,
};

/** One comparison of two texts. It owns the texts that it shows. */
export class DiffEditor {
  private readonly bundle: EditorBundle;
  private readonly widget: monaco.IStandaloneDiffEditor;
  /** The editor forgets the names of its sides whenever other options change, and once it stands. */
  private options: DiffEditorOptions;
  private comparison: monaco.IDiffEditorViewModel | undefined;

  constructor(bundle: EditorBundle, element: HTMLElement, options: DiffEditorOptions) {
    this.bundle = bundle;
    this.options = { ...usualOptions, ...options };
    this.widget = bundle.editor.createDiffEditor(element, this.options);
    // All editors take their tips from the one that was made last. A comparison that ends takes them along, and F7 would
    // show nothing in the others; the editor of a text alone leaves them.
    bundle.editor.create(document.createElement('div'), { model: null }).dispose();
    this.setOptions({});
  }

  get sides(): readonly monaco.ICodeEditor[] {
    return [this.widget.getOriginalEditor(), this.widget.getModifiedEditor()];
  }

  /** Shows a pair in place of the one before. */
  show(left: AddressedText, right: AddressedText): void {
    this.clear();
    const { editor, Uri } = this.bundle;
    const [original, modified] = [left, right].map(({ text, address }) =>
      editor.createModel(text, undefined, Uri.parse(address)),
    );
    this.comparison = this.widget.createViewModel({ original: original!, modified: modified! });
    this.widget.setModel(this.comparison);
    // As in the editor of a text alone: the colours of what is in view don't wait.
    this.widget.handleInitialized();
    const { classList } = this.widget.getContainerDomNode();
    classList.toggle('nothing-left', !left.text);
    classList.toggle('nothing-right', !right.text);
  }

  /** Scrolls to where the sides begin to differ, as soon as that is known. */
  revealFirstChange(): void {
    this.widget.revealFirstDiff();
  }

  clear(): void {
    const shown = this.widget.getModel();
    this.widget.setModel(null);
    // Ends the comparing, which would miss its texts.
    this.comparison?.dispose();
    this.comparison = undefined;
    shown?.original.dispose();
    shown?.modified.dispose();
  }

  setOptions(options: DiffEditorOptions): void {
    this.options = { ...this.options, ...options };
    this.widget.updateOptions(this.options);
    // Each time the left side gets a margin of its own, and would wrap its lines earlier than the right one.
    this.widget.getOriginalEditor().updateOptions({ glyphMargin: false });
  }

  /** Calls back when the differences are known. */
  onCompared(listener: () => void): void {
    // The editor tells also that there is nothing to compare any more.
    this.widget.onDidUpdateDiff(() => this.widget.getLineChanges() && listener());
  }

  /** Calls back when either side has become higher or lower. */
  onResized(listener: () => void): void {
    for (const side of this.sides) {
      side.onDidContentSizeChange(({ contentHeightChanged }) => contentHeightChanged && listener());
      side.onDidChangeHiddenAreas(listener);
    }
  }

  get lineChanges(): readonly monaco.ILineChange[] {
    return this.widget.getLineChanges() ?? [];
  }

  get contentHeight(): number {
    return Math.max(...this.sides.map((side) => side.getContentHeight()));
  }

  layout(width: number, height: number): void {
    this.widget.layout({ width, height });
  }

  dispose(): void {
    this.clear();
    this.widget.dispose();
  }
}

/** Makes the editors of a window, and fetches what they are made of for the first one. */
@Injectable({ providedIn: 'root' })
export class DiffEditors {
  private readonly popupMenuService = inject(PopupMenuService);

  async create(element: HTMLElement, options: DiffEditorOptions): Promise<DiffEditor> {
    const editor = new DiffEditor(await loadEditor(), element, options);
    for (const side of editor.sides) offerReadingMenu(side, this.popupMenuService);
    return editor;
  }
}
