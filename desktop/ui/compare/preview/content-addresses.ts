import { inject, Injectable } from '@angular/core';
import { extensionOf, readFileHead, toFileUrl } from '../../core/index.ts';
import { PreviewService } from '../../thumbnails/index.ts';
import { MOST_PLAIN_BYTES, type PictureSize, plainDrawing, sizeOfDrawing } from './image/plain-drawing.ts';

/** No browser reads these. */
const strangePictures = ['dds', 'exr', 'hdr', 'heic', 'psd', 'tga', 'tif', 'tiff'];

/** A file that somebody looks at. */
export interface ShownFile {
  /** Where the content lies. */
  path: string;
  /** Where it belongs, which tells the type: old versions are kept under names that say nothing. */
  ownPath: string;
  /** The time of the last change, once the file has been saved anew; 0 before. */
  changed: number;
}

/** Where the page finds a picture. */
export type PictureAddress =
  /** The window draws it. What was made for the address is freed by `release`. */
  | { url: string; size?: PictureSize | undefined; release?: () => void }
  /** The daemon draws it, as large as it is shown, and gives up in time, which a window can't. */
  | { drawnUrl: (edge: number) => string; size?: PictureSize | undefined };

/** The page keeps what it has loaded, so that a changed file needs a new address. */
export const fileAddress = ({ path, changed }: ShownFile): string => toFileUrl(path) + (changed ? `?${changed}` : '');

/** Turns pictures on the disk into addresses from which the page can show them. */
@Injectable({ providedIn: 'root' })
export class ContentAddresses {
  private readonly previewService = inject(PreviewService);

  async ofPicture(file: ShownFile): Promise<PictureAddress> {
    const extension = extensionOf(file.ownPath);
    if (extension === 'svg') return this.ofDrawing(file);
    if (strangePictures.includes(extension)) return this.ofDrawn(file);
    return { url: fileAddress(file) };
  }

  /** Of the daemon's picture of a file. Its own size is given where the daemon's isn't the same. */
  ofDrawn({ path, ownPath, changed }: ShownFile, size?: PictureSize): PictureAddress {
    return { drawnUrl: (edge) => this.previewService.getLargePictureHttpUrl(path, ownPath, edge, changed), size };
  }

  private async ofDrawing(file: ShownFile): Promise<PictureAddress> {
    try {
      const text = new TextDecoder().decode(await readFileHead(file.path, MOST_PLAIN_BYTES + 1));
      const [plain, size] = [plainDrawing(text), await sizeOfDrawing(text).catch(() => undefined)];
      if (!plain) return this.ofDrawn(file, size);
      const url = URL.createObjectURL(new Blob([plain], { type: 'image/svg+xml' }));
      return { url, size, release: () => URL.revokeObjectURL(url) };
    } catch {
      return this.ofDrawn(file);
    }
  }
}
