import { editorFile, setUpEditorEnvironment } from './editor-environment.ts';

/** The text editor, as its own bundle gives it. */
export type EditorBundle = typeof import('./editor-bundle.ts');

export const EDITOR_FONT = { fontFamily: 'Roboto Mono Variable', fontSize: 12, lineHeight: 18 } as const;

let loading: Promise<EditorBundle> | undefined;

/** Fetches the editor when it is first needed; the start of the window doesn't wait for it. */
export function loadEditor(): Promise<EditorBundle> {
  loading ??= fetchEditor().catch((error: unknown) => {
    loading = undefined;
    throw error;
  });
  return loading;
}

async function fetchEditor(): Promise<EditorBundle> {
  const address = editorFile('editor.js');
  const [bundle] = await Promise.all([
    import(/* @vite-ignore */ address) as Promise<EditorBundle>,
    addStyleSheet(editorFile('editor.css')),
    // The editor measures its letters once.
    document.fonts.load(`${EDITOR_FONT.fontSize}px "${EDITOR_FONT.fontFamily}"`),
  ]);
  setUpEditorEnvironment(bundle);
  return bundle;
}

function addStyleSheet(address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const sheet = Object.assign(document.createElement('link'), { rel: 'stylesheet', href: address });
    sheet.addEventListener('load', () => resolve());
    sheet.addEventListener('error', () => {
      sheet.remove();
      reject(new Error(`The style sheet ${address} could not be loaded.`));
    });
    document.head.append(sheet);
  });
}
