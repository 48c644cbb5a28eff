import type { DiffEditors } from '../compare/editor/diff-editor.ts';

/** Editors that remember what they show. The real one needs a page with a layout. */
export class PretendDiffEditors implements Pick<DiffEditors, 'create'> {
  /** The pairs of texts that are shown now, by editor. */
  readonly shown = new Map<HTMLElement, string>();
  /** The options of the last editor, as they stand now. */
  options: object = {};

  async create(element: HTMLElement, options: object): ReturnType<DiffEditors['create']> {
    this.options = options;
    const editor = {
      show: (left: { text: string }, right: { text: string }) => this.shown.set(element, `${left.text}|${right.text}`),
      clear: () => this.shown.delete(element),
      dispose: () => this.shown.delete(element),
      setOptions: (changed: object) => (this.options = { ...this.options, ...changed }),
      revealFirstChange: () => undefined,
      onCompared: (listener: () => void) => listener(),
      onResized: () => undefined,
      layout: () => undefined,
      lineChanges: [],
      contentHeight: 0,
    };
    return editor as unknown as Awaited<ReturnType<DiffEditors['create']>>;
  }

  get texts(): string[] {
    return [...this.shown.values()];
  }
}

/** Lets pages of a test show pictures that they have in memory. */
export function pretendPictures(): void {
  let made = 0;
  URL.createObjectURL = () => `blob:picture-${++made}`;
  URL.revokeObjectURL = () => {};
}
