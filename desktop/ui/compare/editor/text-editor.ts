import { inject, Injectable } from '@angular/core';
import type { editor as monaco } from 'monaco-editor/editor.js';
import { PopupMenuService } from '../../core/index.ts';
import type { AddressedText } from './diff-editor.ts';
import { type EditorBundle, loadEditor } from './load-editor.ts';
import { offerReadingMenu } from './reading-menu.ts';
import { readingOptions } from './reading-options.ts';

/** One text to read, with the colours of its language. */
export class TextEditor {
  private readonly model: monaco.ITextModel;
  readonly widget: monaco.IStandaloneCodeEditor;

  constructor({ editor, Uri }: EditorBundle, element: HTMLElement, { text, address }: AddressedText) {
    this.model = editor.createModel(text, undefined, Uri.parse(address));
    this.widget = editor.create(element, { ...readingOptions, automaticLayout: true, model: this.model });
    // Colours what is in view as soon as its language is there. Else that waits until the page has nothing to do.
    this.widget.handleInitialized?.();
  }

  focus(): void {
    this.widget.focus();
  }

  /** Puts a new state of the text in place of the last one, and stays where the person reads. */
  change(text: string): void {
    const place = this.widget.saveViewState();
    this.model.setValue(text);
    this.widget.restoreViewState(place);
  }

  dispose(): void {
    this.widget.dispose();
    this.model.dispose();
  }
}

/** Makes the editors of a window that show a text alone. */
@Injectable({ providedIn: 'root' })
export class TextEditors {
  private readonly popupMenuService = inject(PopupMenuService);

  async create(element: HTMLElement, text: AddressedText): Promise<TextEditor> {
    const editor = new TextEditor(await loadEditor(), element, text);
    offerReadingMenu(editor.widget, this.popupMenuService);
    return editor;
  }
}
