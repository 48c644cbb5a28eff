/*
 * Answers the questions of the PDF reader inside its worker. Opening keeps the document in shown,
 * which later drawing reads, so open has to come first. Each question gets one answer: a result,
 * or a message with failed in it.
 */
import { readWhole } from '../read-whole.ts';
import { NEEDS_PASSWORD, PdfDocument, PdfError } from './pdf-document.ts';
import type { DrawnPage, FromPdf, OpenedPdf, PdfSource, ToPdf } from './pdf-messages.ts';

/** A file of a few lines can claim to have a million. */
const MOST_PAGES = 2000;

let shown: PdfDocument;

async function open({ content, library, password }: PdfSource): Promise<OpenedPdf> {
  const bytes = readWhole(content);
  if (!bytes) throw new Error("The file can't be read.");
  shown = await PdfDocument.open(readWhole(library)!, new Uint8Array(bytes), password);
  const { pageCount } = shown;
  // Sizes stop at the limit while pageCount stays true: 5000 pages give 2000 sizes and a pageCount
  // of 5000.
  const pages = Array.from({ length: Math.min(pageCount, MOST_PAGES) }, (_, number) => shown.pageSize(number));
  return { pages, pageCount };
}

async function draw(number: number, width: number, height: number): Promise<DrawnPage> {
  const pixels = new ImageData(shown.draw(number, width, height), width, height);
  return { picture: await createImageBitmap(pixels), text: shown.textOf(number) };
}

addEventListener('message', ({ data }: MessageEvent<ToPdf>) => {
  const tell = (answer: FromPdf): void =>
    postMessage(answer, { transfer: 'picture' in answer ? [answer.picture] : [] });
  // Both functions are async, so whatever they throw becomes a rejection and is told as a failure.
  const answer = 'open' in data ? open(data.open) : draw(data.draw, data.width, data.height);
  answer.then(tell, (error: unknown) => {
    const needsPassword = error instanceof PdfError && error.code === NEEDS_PASSWORD;
    tell({ failed: error instanceof Error ? error.message : String(error), needsPassword });
  });
});
