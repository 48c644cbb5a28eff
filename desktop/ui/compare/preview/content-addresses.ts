import { inject, Injectable } from '@angular/core';
import { extensionOf, loadFile, toFileUrl } from '../../core/index.ts';
import { PreviewService } from '../../thumbnails/index.ts';
import { isTooHeavy } from './image/drawing-weight.ts';

/** No browser reads these. */
const strangePictures = ['dds', 'exr', 'hdr', 'heic', 'psd', 'tga', 'tif', 'tiff'];

/** Where the viewing area finds a content. */
export interface ContentAddress {
  url: string;
  /** Frees what was made for it. */
  release(): void;
}
const lasting = (url: string): ContentAddress => ({ url, release: () => {} });

/** Turns contents on the disk into addresses from which the page can show them. */
@Injectable({ providedIn: 'root' })
export class ContentAddresses {
  private readonly previewService = inject(PreviewService);

  /** Of a file, as a picture. What the window can't draw, the daemon does. */
  ofPicture(path: string, ownPath = path): string {
    const isStrange = strangePictures.includes(extensionOf(ownPath));
    return isStrange ? this.previewService.getLargePictureHttpUrl(path, ownPath) : toFileUrl(path);
  }

  /** Of a content, which old versions keep under a name that says nothing. */
  async ofContent(objectPath: string, path: string): Promise<ContentAddress> {
    const plain = lasting(this.ofPicture(objectPath, path));
    if (extensionOf(path) !== 'svg') return plain;
    try {
      // The browser draws it only when it is told the type, which files on the disk tell by their names.
      const blob = new Blob([(await loadFile(objectPath)) as BlobPart], { type: 'image/svg+xml' });
      // The daemon gives up in time; the window couldn't.
      if (isTooHeavy(await blob.text())) return lasting(this.previewService.getLargePictureHttpUrl(objectPath, path));
      if (objectPath === path) return plain;
      const url = URL.createObjectURL(blob);
      return { url, release: () => URL.revokeObjectURL(url) };
    } catch {
      return plain;
    }
  }
}
