import { PDFiumModule } from '@hyzyla/pdfium';
import type { PageSize, TextRun } from './pdf-messages.ts';

/** Functions of the library that its package doesn't declare. Places in its memory are numbers. */
interface MoreFunctions {
  _FPDF_GetPageSizeByIndexF(document: number, page: number, size: number): number;
  /** The frame that the page fills, its turns, a point, and places for that point in the frame. */
  _FPDF_PageToDevice(page: number, ...frameAndPoint: number[]): number;
  _FPDFText_CountRects(text: number, start: number, count: number): number;
  _FPDFText_GetRect(text: number, index: number, ...sides: number[]): number;
  _FPDFText_GetBoundedText(text: number, ...sidesAndBuffer: number[]): number;
}
type Pdfium = Awaited<ReturnType<typeof PDFiumModule>> & MoreFunctions;

const failures = [
  '',
  '',
  "can't be opened",
  "is damaged, or isn't a PDF",
  'needs a password',
  'uses an unknown kind of encryption',
];
export const NEEDS_PASSWORD = 4;

export class PdfError extends Error {
  readonly code: number;
  constructor(code: number) {
    super(`The file ${failures[code] || "can't be read"}.`);
    this.code = code;
  }
}

const RGBA = 4;
const WITH_NOTES = 0x01;
const AS_RGBA = 0x10;
/** The library tells places in whole numbers; so many make a page. */
const GRID = 10_000;
/** A page can claim any number of lines; more than these would hold the window up. */
const MOST_RUNS = 5000;

/** A document as pictures and text. The library knows no scripts, and nobody here follows its links. */
export class PdfDocument {
  readonly #pdfium: Pdfium;
  readonly #document: number;
  readonly #form: number;

  private constructor(pdfium: Pdfium, content: Uint8Array, password: string) {
    this.#pdfium = pdfium;
    // The library reads on in there, so both stay.
    const place = this.#put(content);
    this.#document = pdfium._FPDF_LoadMemDocument(
      place,
      content.length,
      this.#put(new TextEncoder().encode(`${password}\0`)),
    );
    if (!this.#document) throw new PdfError(pdfium._FPDF_GetLastError());
    // What has been filled into a form is drawn only with an environment for it; version 2, and no function that it could call.
    this.#form = pdfium._FPDFDOC_InitFormFillEnvironment(
      this.#document,
      this.#put(Uint8Array.of(2, ...Array(255).fill(0))),
    );
  }

  static async open(library: ArrayBuffer, content: Uint8Array, password = ''): Promise<PdfDocument> {
    const pdfium = (await PDFiumModule({ wasmBinary: library, locateFile: () => '' })) as Pdfium;
    pdfium._FPDF_InitLibraryWithConfig({ version: 2 });
    return new PdfDocument(pdfium, content, password);
  }

  get pageCount(): number {
    return this.#pdfium._FPDF_GetPageCount(this.#document);
  }

  /** The size of a page in points, without reading the page. */
  pageSize(number: number): PageSize {
    return this.#with(8, (size) => {
      this.#pdfium._FPDF_GetPageSizeByIndexF(this.#document, number, size);
      const memory = this.#memory();
      return { width: memory.getFloat32(size, true), height: memory.getFloat32(size + 4, true) };
    });
  }

  /** The pixels of a page that is drawn so large: red, green, blue, and nothing to see through. */
  draw(number: number, width: number, height: number): Uint8ClampedArray<ArrayBuffer> {
    const pdfium = this.#pdfium;
    return this.#withPage(number, (page) =>
      this.#with(width * height * 4, (pixels) => {
        const bitmap = pdfium._FPDFBitmap_CreateEx(width, height, RGBA, pixels, width * 4);
        pdfium._FPDFBitmap_FillRect(bitmap, 0, 0, width, height, 0xffffffff);
        pdfium._FPDF_RenderPageBitmap(bitmap, page, 0, 0, width, height, 0, WITH_NOTES | AS_RGBA);
        pdfium._FPDF_FFLDraw(this.#form, bitmap, page, 0, 0, width, height, 0, AS_RGBA);
        pdfium._FPDFBitmap_Destroy(bitmap);
        return new Uint8ClampedArray(pdfium.HEAPU8.subarray(pixels, pixels + width * height * 4));
      }),
    );
  }

  /** The lines of text on a page, and where they stand. */
  textOf(number: number): TextRun[] {
    const pdfium = this.#pdfium;
    return this.#withPage(number, (page) => {
      const text = pdfium._FPDFText_LoadPage(page);
      const length = Math.min(pdfium._FPDFText_CountRects(text, 0, -1), MOST_RUNS);
      const runs = Array.from({ length }, (_, index) => this.#run(page, text, index));
      pdfium._FPDFText_ClosePage(text);
      return runs;
    });
  }

  #run(page: number, text: number, index: number): TextRun {
    const pdfium = this.#pdfium;
    const sides = this.#with(32, (place) => {
      pdfium._FPDFText_GetRect(text, index, place, place + 8, place + 16, place + 24);
      return [0, 8, 16, 24].map((offset) => this.#memory().getFloat64(place + offset, true));
    });
    const [left, top, right, bottom] = sides as [number, number, number, number];
    const length = pdfium._FPDFText_GetBoundedText(text, ...sides, 0, 0);
    const words = this.#with(length * 2, (place) => {
      pdfium._FPDFText_GetBoundedText(text, ...sides, place, length);
      return new TextDecoder('utf-16le').decode(pdfium.HEAPU8.slice(place, place + length * 2));
    });
    const [one, other] = [this.#placeOnPage(page, left, top), this.#placeOnPage(page, right, bottom)];
    return {
      text: words,
      x: Math.min(one.x, other.x),
      y: Math.min(one.y, other.y),
      width: Math.abs(one.x - other.x),
      height: Math.abs(one.y - other.y),
    };
  }

  /** Shares of the page's width and height, from its upper left corner. */
  #placeOnPage(page: number, x: number, y: number): { x: number; y: number } {
    return this.#with(8, (place) => {
      this.#pdfium._FPDF_PageToDevice(page, 0, 0, GRID, GRID, 0, x, y, place, place + 4);
      const memory = this.#memory();
      return { x: memory.getInt32(place, true) / GRID, y: memory.getInt32(place + 4, true) / GRID };
    });
  }

  #withPage<T>(number: number, work: (page: number) => T): T {
    const pdfium = this.#pdfium;
    const page = pdfium._FPDF_LoadPage(this.#document, number);
    if (!page) throw new PdfError(pdfium._FPDF_GetLastError());
    try {
      return work(page);
    } finally {
      pdfium._FPDF_ClosePage(page);
    }
  }

  /** Lends a piece of the library's memory. */
  #with<T>(size: number, work: (place: number) => T): T {
    const place = this.#take(size);
    try {
      return work(place);
    } finally {
      this.#pdfium.wasmExports.free(place);
    }
  }

  #put(content: Uint8Array): number {
    const place = this.#take(content.length);
    this.#pdfium.HEAPU8.set(content, place);
    return place;
  }

  #take(size: number): number {
    const place = this.#pdfium.wasmExports.malloc(size || 1);
    if (!place) throw new Error('It is too large for the viewer.');
    return place;
  }

  /** The memory moves when it grows. */
  #memory(): DataView {
    return new DataView(this.#pdfium.HEAPU8.buffer);
  }
}
