import { computed, inject, Injectable } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FilesService } from '../../server-data/index.ts';
import { basename, type DiskNavigation, parentPath } from '../../core/index.ts';
import type { ProtoXQFstatResponse, ProtoXQWhereResponse } from '../../schema/index.ts';
import { BrowserLocation } from './browser-location.ts';
import type { FolderEntry } from './directory-context.ts';
import { ViewOptions } from './view-options.ts';

/** What a server has in a folder of its workspace; the folder is named from the workspace's root. */
export function serverEntriesOf(
  folder: string,
  dirs: readonly ProtoXQWhereResponse[],
  files: Iterable<ProtoXQFstatResponse>,
): FolderEntry[] {
  const entries = dirs.map((dir) => ({ absPath: dir.getAbspath(), isDir: true, isPackage: false, onlyOnServer: true }));
  for (const file of files) {
    const isThere = !file.getHeadaction().includes('delete');
    if (!isThere || (parentPath(file.getFilerelpath()) || '.') !== folder) continue;
    entries.push({ absPath: file.getFileabspath(), isDir: false, isPackage: false, onlyOnServer: true });
  }
  return entries;
}

/** The entries of the shown folder that its server knows, on the disk or not. */
@Injectable()
export class ServerEntries {
  private readonly xqFileService = inject(FilesService);
  private readonly location = inject(BrowserLocation);
  private readonly options = inject(ViewOptions);
  private readonly news = [
    toSignal(this.xqFileService.onLoadFiles$),
    toSignal(this.xqFileService.onLoadDirs$),
    toSignal(this.xqFileService.onClear$),
  ];

  readonly entries = computed((): readonly FolderEntry[] => {
    for (const news of this.news) news();
    return this.find(this.location.activeNav()).filter(
      ({ absPath }) => this.options.showHiddenFiles() || !basename(absPath).startsWith('.'),
    );
  });

  private find({ isInWorkspace, workspacePath }: DiskNavigation): FolderEntry[] {
    if (!isInWorkspace) return [];
    const folder = this.location.activeDirRelPath();
    const dirs = this.xqFileService.getDirs(workspacePath)?.get(folder) ?? [];
    return serverEntriesOf(folder, dirs, this.xqFileService.getFiles(workspacePath)?.values() ?? []);
  }
}
