import { inject, Injectable } from '@angular/core';
import { DiskNavigationService } from '../../core/index.ts';
import { FileOpenUIFlowService } from '../../server/index.ts';
import { type BrowserItem, isParentEntry } from './browser-item.ts';
import { ItemSelection } from './item-selection.ts';

/** What can be done with an item, from keys, clicks and menus alike. */
@Injectable()
export class ItemCommands {
  private readonly diskNavigation = inject(DiskNavigationService);
  private readonly fileOpenUIFlowService = inject(FileOpenUIFlowService);
  private readonly selection = inject(ItemSelection);

  /** Enters a folder, or opens a file in its application. */
  open(item: BrowserItem): void {
    this.selection.selectItem(item);
    const { isDir, isPackage, abspath } = item.stats;
    if (isParentEntry(item)) void this.diskNavigation.navigateUp();
    else if (isDir && !isPackage) void this.diskNavigation.navigateToDirUIFlow(abspath);
    else void this.fileOpenUIFlowService.openFileUIFlow(abspath);
  }
}
