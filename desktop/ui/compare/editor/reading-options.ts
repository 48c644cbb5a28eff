import { EditorTheme } from './editor-environment.ts';
import { EDITOR_FONT } from './load-editor.ts';

/** What all editors of a window have in common: they show texts, and nobody writes in them. */
export const readingOptions = {
  ...EDITOR_FONT,
  readOnly: true,
  theme: EditorTheme.Dark2026,
  minimap: { enabled: false },
  scrollBeyondLastLine: false,
  lineNumbersMinChars: 4,
  // Room for the signs of changed lines, with a little air before the text.
  lineDecorationsWidth: 18,
  fixedOverflowWidgets: true,
  // What is read may come from anybody, and its links would open in a window of the program.
  links: false,
  // `offerReadingMenu` brings one that fits.
  contextmenu: false,
  // A comparison shows its changes in a bar of its own, and a text that nobody writes in has nothing to show there.
  overviewRulerLanes: 0,
  overviewRulerBorder: false,
  hideCursorInOverviewRuler: true,
  // Else F7 goes from one place of a word to the next, and not from change to change.
  occurrencesHighlight: 'off',
  // Under a changed line the highlight would take its text too much contrast.
  renderLineHighlightOnlyWhenFocus: true,
  // As thin as the program's own.
  scrollbar: { verticalScrollbarSize: 10, horizontalScrollbarSize: 10, useShadows: false },
} as const;
