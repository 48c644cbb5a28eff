import type { EditorBundle } from './load-editor.ts';

export const EditorTheme = { VsDark: 'vs-dark', Dark2026: 'dark-2026' } as const;
export type EditorTheme = (typeof EditorTheme)[keyof typeof EditorTheme];

/** Lighter than the built-in colour of strings, which fades on inserted and removed text. */
const STRING_COLOUR = 'DDA68E';

const workerFiles: Readonly<Record<string, string>> = {
  json: 'json.worker.js',
  css: 'css.worker.js',
  scss: 'css.worker.js',
  less: 'css.worker.js',
  html: 'html.worker.js',
  handlebars: 'html.worker.js',
  razor: 'html.worker.js',
  typescript: 'ts.worker.js',
  javascript: 'ts.worker.js',
};

/** The background worker that serves a language; most need only the general one. */
export const workerFileFor = (label: string): string =>
  Object.hasOwn(workerFiles, label) ? workerFiles[label]! : 'editor.worker.js';

/** Where the files of the editor lie beside the page. */
export const editorFile = (name: string): string => new URL(`vendor/${name}`, document.baseURI).href;

/** Prepares the editor for this window, once and before the first one is made. */
export function setUpEditorEnvironment({ editor, KeyCode, typescript }: EditorBundle): void {
  editor.defineTheme(EditorTheme.Dark2026, {
    base: EditorTheme.VsDark,
    inherit: true,
    rules: ['string', 'string.value.json'].map((token) => ({ token, foreground: STRING_COLOUR })),
    colors: {
      'editor.background': '#121314',
      'editor.foreground': '#BBBEBF',
      'editorLineNumber.foreground': '#858889',
      'editorLineNumber.activeForeground': '#BBBEBF',
      'editor.lineHighlightBackground': '#242526',
      'editor.selectionBackground': '#276782dd',
      'editorCursor.foreground': '#BBBEBF',
      'diffEditor.insertedTextBackground': '#57ab5a4d',
      'diffEditor.removedTextBackground': '#f470674d',
      'diffEditor.insertedLineBackground': '#347d3926',
      'diffEditor.removedLineBackground': '#c93c3726',
      'scrollbarSlider.background': '#ffffff1a',
      'scrollbarSlider.hoverBackground': '#ffffff2e',
      'scrollbarSlider.activeBackground': '#ffffff2e',
    },
  });

  // The editor's own list of commands is for people who write.
  editor.addKeybindingRule({ keybinding: KeyCode.F1, command: null });

  // Scripts are shown in colour and not analysed: nobody edits them here, and what they import is elsewhere.
  for (const defaults of [typescript.typescriptDefaults, typescript.javascriptDefaults]) {
    defaults.setDiagnosticsOptions({
      noSemanticValidation: true,
      noSyntaxValidation: true,
      noSuggestionDiagnostics: true,
    });
    defaults.setModeConfiguration({
      completionItems: false,
      hovers: false,
      documentSymbols: false,
      definitions: false,
      references: false,
      documentHighlights: false,
      rename: false,
      diagnostics: false,
      documentRangeFormattingEdits: false,
      signatureHelp: false,
      onTypeFormattingEdits: false,
      codeActions: false,
      inlayHints: false,
    });
  }

  Object.assign(globalThis, {
    MonacoEnvironment: {
      getWorker: (_module: string, label: string) =>
        new Worker(editorFile(workerFileFor(label)), { type: 'module', name: label }),
    },
  });
}
