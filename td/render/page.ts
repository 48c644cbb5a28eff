import { readFile } from 'node:fs/promises';
import { PDFiumLibrary } from '@hyzyla/pdfium';
import { fromPixels, shrink, type Picture } from './picture.ts';

const library = PDFiumLibrary.init();

/** Draws the first page. */
export async function draw(path: string, edge: number): Promise<Picture> {
  const document = await (await library).loadDocument(await readFile(path));
  try {
    const page = document.getPage(0);
    const { originalWidth, originalHeight } = page.getOriginalSize();
    return await shrink(fromPixels(await page.render({ scale: edge / Math.max(originalWidth, originalHeight) })), edge);
  } finally {
    document.destroy();
  }
}
