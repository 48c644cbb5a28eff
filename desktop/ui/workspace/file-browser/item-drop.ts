import { inject, Injectable } from '@angular/core';
import {
  ChangeViewStateService,
  DiskNavigationService,
  isDirectoryPath,
  type MenuTemplateItem,
  parentPath,
  PopupMenuService,
  SystemService,
} from '../../core/index.ts';
import { type BrowserItem, CreateWorkspaceFlow, extractDraggedPaths, isParentEntry } from '../../widgets/index.ts';
import { BrowserLocation } from './browser-location.ts';
import { DirectoryListing } from './directory-listing.ts';
import { ItemDrag } from './item-drag.ts';
import { ItemMove } from './item-move.ts';

/** Takes in files that are dropped on the browser, after asking what is meant. */
@Injectable()
export class ItemDrop {
  private readonly popupMenuService = inject(PopupMenuService);
  private readonly diskNavigation = inject(DiskNavigationService);
  private readonly changeViewStateService = inject(ChangeViewStateService);
  private readonly systemService = inject(SystemService);
  private readonly createWsUIFlow = inject(CreateWorkspaceFlow);
  private readonly location = inject(BrowserLocation);
  private readonly listing = inject(DirectoryListing);
  private readonly itemDrag = inject(ItemDrag);
  private readonly itemMove = inject(ItemMove);

  async dropOnSection(event: DragEvent): Promise<void> {
    const folder = this.location.activeNav().absPath;
    const paths = (await this.take(event)).filter((path) => parentPath(path) !== folder);
    if (!paths.length) return;
    const [first] = paths as [string];
    const isDir = await isDirectoryPath(first);
    const isSingle = paths.length === 1;
    this.popupMenuService.open(
      [
        {
          label: 'Create Workspace...',
          visible: isSingle && isDir,
          click: () => this.createWsUIFlow.createWorkspaceAction(first),
        },
        { label: 'Reveal in Ravelint Orvik', enabled: isSingle, click: () => this.reveal(first, isDir) },
        { type: 'separator' },
        ...this.transferEntries(paths, folder, 'here'),
      ],
      event,
    );
  }

  async dropOnItem(event: DragEvent, item: BrowserItem): Promise<void> {
    const { isDir, abspath, basename: name } = item.stats;
    const paths = (await this.take(event)).filter((path) => path !== abspath);
    if (!paths.length || isParentEntry(item)) return;
    const [folder, where] = isDir ? [abspath, `to ${name}`] : [this.location.activeNav().absPath, 'here'];
    this.popupMenuService.open(this.transferEntries(paths, folder, where), event);
  }

  /** The drag is over once its files are known. */
  private take(event: DragEvent): Promise<string[]> {
    event.preventDefault();
    event.stopPropagation();
    const paths = extractDraggedPaths(event);
    this.itemDrag.end();
    return paths;
  }

  private transferEntries(paths: string[], folder: string, where: string): MenuTemplateItem[] {
    const transfer = async (move: boolean): Promise<void> => {
      if (move) await this.itemMove.moveInto(folder, paths);
      else await this.systemService.copyFileViaFinderExplorer(paths, folder);
      this.listing.filesChanged();
    };
    return [
      { label: `Move ${where}`, click: () => transfer(true) },
      { label: `Copy ${where}`, click: () => transfer(false) },
    ];
  }

  private reveal(path: string, isDir: boolean): void {
    if (!isDir) this.changeViewStateService.selectFile({ abspath: path, objectpath: path, isDir });
    void this.diskNavigation.navigateToDirUIFlow(isDir ? path : parentPath(path));
  }
}
