import { inject, Injectable } from '@angular/core';
import { extensionOf, loadFile, toFileUrl } from '../../core/index.ts';
import { PreviewService } from '../../thumbnails/index.ts';
import { isTooHeavy } from './image/drawing-weight.ts';

/** What the browser draws only when it is told the type. Files on the disk tell it by their names. */
const toldTypes: Readonly<Record<string, string>> = { svg: 'image/svg+xml', pdf: 'application/pdf' };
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
    const extension = extensionOf(path);
    const plain = lasting(this.ofPicture(objectPath, path));
    if (!Object.hasOwn(toldTypes, extension)) return plain;
    try {
      const isDrawing = extension === 'svg';
      if (!isDrawing && objectPath === path) return plain;
      const content = (await loadFile(objectPath)) as BlobPart;
      const blob = new Blob([content], { type: toldTypes[extension]! });
      // The daemon gives up in time; the window couldn't.
      if (isDrawing && isTooHeavy(await blob.text()))
        return lasting(this.previewService.getLargePictureHttpUrl(objectPath, path));
      if (objectPath === path) return plain;
      const url = URL.createObjectURL(blob);
      return { url, release: () => URL.revokeObjectURL(url) };
    } catch {
      return plain;
    }
  }
}
