import { loadFile, toFileUrl } from '../../core/index.ts';

/** What the browser draws only when it is told the type. Files on the disk tell it by their names. */
const toldTypes: Readonly<Record<string, string>> = { svg: 'image/svg+xml', pdf: 'application/pdf' };

const strangePictures = ['dds', 'exr', 'hdr', 'heic', 'psd', 'tga', 'tif', 'tiff'];

/** Whether a picture has to be drawn by the daemon, as no browser reads its format. */
export const isDrawnByDaemon = (extension: string): boolean => strangePictures.includes(extension);

/** Where the viewing area finds a content. */
export interface ContentAddress {
  url: string;
  /** Frees what was made for it. */
  release(): void;
}

/** The contents of old versions lie under names that say nothing, so some of them are handed over with their type. */
export async function addressOfContent(objectPath: string, path: string, extension: string): Promise<ContentAddress> {
  const type = Object.hasOwn(toldTypes, extension) && toldTypes[extension];
  const plain = { url: toFileUrl(objectPath), release: () => {} };
  if (!type || objectPath === path) return plain;
  try {
    const url = URL.createObjectURL(new Blob([(await loadFile(objectPath)) as BlobPart], { type }));
    return { url, release: () => URL.revokeObjectURL(url) };
  } catch {
    return plain;
  }
}
