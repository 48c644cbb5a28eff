import { TaskQueue } from '../../../../../common/task-queue.ts';
import { toFileUrl } from '../../../core/index.ts';
import type { DrawnPage, FromPdf, OpenedPdf, ToPdf } from './pdf-messages.ts';

export class PdfFailure extends Error {
  readonly needsPassword: boolean;
  constructor(message: string, needsPassword = false) {
    super(message);
    this.needsPassword = needsPassword;
  }
}

/** Reads a PDF in a worker of its own: one that takes long, or never ends, holds up nobody. */
export class PdfReader {
  readonly #worker = new Worker(new URL('./pdf.worker', import.meta.url), { type: 'module' });
  readonly #questions = new TaskQueue();

  open(path: string, password: string): Promise<OpenedPdf> {
    const library = new URL('vendor/pdfium.wasm', document.baseURI).href;
    return this.#questions.run(() => this.#ask<OpenedPdf>({ open: { content: toFileUrl(path), library, password } }));
  }

  /** Draws a page so large. Gives nothing when that fails, or when nobody wants it any more as its turn comes. */
  draw(page: number, width: number, height: number, isWanted: () => boolean): Promise<DrawnPage | null> {
    const ask = async (): Promise<DrawnPage | null> =>
      isWanted() ? this.#ask<DrawnPage>({ draw: page, width, height }) : null;
    return this.#questions.run(ask).catch(() => null);
  }

  close(): void {
    this.#worker.terminate();
  }

  #ask<T extends FromPdf>(question: ToPdf): Promise<T> {
    return new Promise((resolve, reject) => {
      this.#worker.onmessage = ({ data }: MessageEvent<FromPdf>) => {
        if ('failed' in data) reject(new PdfFailure(data.failed, data.needsPassword));
        else resolve(data as T);
      };
      this.#worker.onerror = ({ message }) => reject(new PdfFailure(message || 'The viewer could not be loaded.'));
      this.#worker.postMessage(question);
    });
  }
}
