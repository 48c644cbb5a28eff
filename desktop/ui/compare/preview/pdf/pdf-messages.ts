// What the page and the worker that reads a PDF say to each other: one question at a time, one answer to each.

/** In points, of which an inch has 72. */
export interface PageSize {
  width: number;
  height: number;
}

/** A line of text, or a part of one. Its place and size are shares of the page's. */
export interface TextRun {
  text: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Addresses of the file and of the library that reads it. */
export interface PdfSource {
  content: string;
  library: string;
  password: string;
}

export interface OpenedPdf {
  /** The first ones, where there are very many. */
  pages: PageSize[];
  pageCount: number;
}

export interface DrawnPage {
  picture: ImageBitmap;
  text: TextRun[];
}

export type ToPdf = { open: PdfSource } | { draw: number; width: number; height: number };
export type FromPdf = OpenedPdf | DrawnPage | { failed: string; needsPassword: boolean };
