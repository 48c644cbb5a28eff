import { inject, Injectable } from '@angular/core';
import { ChangelistsService, FilesService } from '../../server-data/index.ts';

/** Has the window learn what a claim has changed. */
@Injectable({ providedIn: 'root' })
export class ClaimRefresh {
  private readonly xqFilesService = inject(FilesService);
  private readonly changelistsService = inject(ChangelistsService);

  async refresh(workdir: string, paths: string[]): Promise<void> {
    await Promise.all([
      this.xqFilesService.requestAllFiles(workdir, paths),
      this.xqFilesService.requestOpenFiles(workdir, '...'),
      this.changelistsService.requestPendingChangelists(workdir),
    ]);
  }
}
