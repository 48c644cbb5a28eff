import { inject, Injectable } from '@angular/core';
import { extensionOf, readFileHead, toFileUrl } from '../../core/index.ts';
import { PreviewService } from '../../thumbnails/index.ts';
import { MOST_PLAIN_BYTES, plainDrawing, sizeOfDrawing } from './image/plain-drawing.ts';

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
export interface PictureAddress {
  url: string;
  /** The daemon draws it, and gives up in time, which a window can't. */
  isDrawn: boolean;
  /** Of a drawing, what it wants to be; the daemon's picture of it is larger. */
  size?: { width: number; height: number } | undefined;
  /** Frees what was made for it. */
  release(): void;
}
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
    return { url: fileAddress(file), isDrawn: false, release: () => {} };
  }

  /** Of the daemon's picture of a file. */
  ofDrawn({ path, ownPath, changed }: ShownFile, size?: PictureAddress['size']): PictureAddress {
    const url = this.previewService.getLargePictureHttpUrl(path, ownPath, { t: changed });
    return { url, isDrawn: true, size, release: () => {} };
  }

  private async ofDrawing(file: ShownFile): Promise<PictureAddress> {
    try {
      const text = new TextDecoder().decode(await readFileHead(file.path, MOST_PLAIN_BYTES + 1));
      const plain = plainDrawing(text);
      if (!plain) return this.ofDrawn(file, await sizeOfDrawing(text));
      const url = URL.createObjectURL(new Blob([plain], { type: 'image/svg+xml' }));
      return { url, isDrawn: false, release: () => URL.revokeObjectURL(url) };
    } catch {
      return this.ofDrawn(file);
    }
  }
}
