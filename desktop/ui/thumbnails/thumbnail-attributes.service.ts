import { inject, Injectable } from '@angular/core';
import { cmdSyncThumb, errorToMessage, ThumbnailAttr, type ThumbSyncResult } from '../backend/index.ts';
import { PreviewService } from './preview.service.ts';
import { thumbnailCacheFolder } from './synced-thumbnails.ts';

const BATCH_SIZE = 25;

/** A file that only the server has, by the place that it would have in the workspace. */
export interface BrowsedFile {
  localPath: string;
  /** The newest one, as the file browser knows it. */
  rev?: string;
}

export interface ThumbnailAttributesSummary {
  /** Where the pictures lie. */
  outdir: string;
  fileCount: number;
  exported: number;
  alreadyCached: number;
  errored: number;
  skipped: number;
}

/** Brings small pictures of files that only the server has. */
@Injectable({ providedIn: 'root' })
export class ThumbnailAttributesService {
  private readonly previewService = inject(PreviewService);

  /** Blurred colours come before pictures, so that there is soon something to see; `onBlurPhase` hears of them. */
  async updateThumbnailAttributes(
    workdir: string,
    files: readonly BrowsedFile[],
    onBlurPhase?: () => void,
  ): Promise<ThumbnailAttributesSummary> {
    const summary: ThumbnailAttributesSummary = {
      outdir: thumbnailCacheFolder(workdir),
      fileCount: files.length,
      exported: 0,
      alreadyCached: 0,
      errored: 0,
      skipped: 0,
    };
    for (let at = 0; at < files.length; at += BATCH_SIZE) {
      const paths = files.slice(at, at + BATCH_SIZE).map(({ localPath }) => localPath);
      const blur = await this.fetch(workdir, paths, ThumbnailAttr.Blur);
      if (blur.thumbnails.length) tell(onBlurPhase);
      const { cacheDir, thumbnails, skipped } = await this.fetch(workdir, paths, ThumbnailAttr.Thumb);
      const cached = thumbnails.filter((thumbnail) => thumbnail.cached).length;
      if (cacheDir) summary.outdir = cacheDir;
      summary.alreadyCached += cached;
      summary.exported += thumbnails.length - cached;
      summary.errored += skipped.length;
      summary.skipped += paths.length - thumbnails.length - skipped.length;
    }
    return summary;
  }

  rememberThumbnailExtensions(workdir: string, { thumbnails }: Pick<ThumbSyncResult, 'thumbnails'>): void {
    for (const { localPath, thumbExt } of thumbnails)
      this.previewService.rememberSyncedThumbnailExt(localPath, workdir, thumbExt);
  }

  private async fetch(workdir: string, files: string[], attr: ThumbnailAttr): Promise<ThumbSyncResult> {
    const reply = await cmdSyncThumb({ workdir, files, attr });
    this.rememberThumbnailExtensions(workdir, reply);
    return reply;
  }
}

/** A listener that fails doesn't stop the pictures. */
function tell(onBlurPhase: (() => void) | undefined): void {
  try {
    onBlurPhase?.();
  } catch (error) {
    console.error(`thumbnail blur-phase notification failed: ${errorToMessage(error)}`);
  }
}
