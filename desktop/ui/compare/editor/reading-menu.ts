import type { editor as monaco } from 'monaco-editor/editor.js';
import type { PopupMenuService } from '../../core/index.ts';

/** Offers what people do with a text that they read, in the program's own menu. */
export function offerReadingMenu(editor: monaco.ICodeEditor, popupMenuService: PopupMenuService): void {
  const run = (action: string) => () => {
    editor.focus();
    editor.trigger('menu', action, null);
  };
  editor.onContextMenu(({ event }) => {
    event.preventDefault();
    const hasSelection = editor.getSelection()?.isEmpty() === false;
    const { clientX, clientY } = event.browserEvent;
    popupMenuService.open(
      [
        { label: 'Copy', enabled: hasSelection, click: run('editor.action.clipboardCopyAction') },
        { label: 'Select All', click: run('editor.action.selectAll') },
      ],
      { clientX, clientY },
    );
  });
}
