import { Injectable, inject } from '@angular/core';
import { tablerFolder } from '@ng-icons/tabler-icons';
import {
  DiskNavigationService,
  PopupMenuService,
  host,
  isDirectoryPath,
  joinPath,
  type MenuTemplateItem,
} from '../../core/index.ts';

/** Offers the folders below one of the address bar's crumbs. */
@Injectable({ providedIn: 'root' })
export class SubfolderMenu {
  private readonly menus = inject(PopupMenuService);
  private readonly diskNavigationService = inject(DiskNavigationService);

  /** Rejects when the folder can't be read. */
  async open(folder: string): Promise<void> {
    const folders = await subfolders(folder);
    const entries = folders.map((name) => ({
      label: name,
      icon: tablerFolder,
      click: () => this.diskNavigationService.navigateToDirUIFlow(joinPath(folder, name)),
    }));
    this.menus.open(inRanges(entries));
  }
}

/** Nobody finds anything among thousands of entries, so they come in ranges: "aft … bow". */
export function inRanges(entries: MenuTemplateItem[], most = 200): MenuTemplateItem[] {
  if (entries.length <= most) return entries;
  const size = Math.ceil(Math.sqrt(entries.length));
  return Array.from({ length: Math.ceil(entries.length / size) }, (_, index) => {
    const submenu = entries.slice(index * size, (index + 1) * size);
    return { label: `${submenu[0]!.label} … ${submenu.at(-1)!.label}`, icon: tablerFolder, submenu };
  });
}

/** Links to folders count as folders; hidden ones are left out. */
async function subfolders(folder: string): Promise<string[]> {
  const entries = await host().call('readDir', folder);
  // The rest of a Mac's root belongs to the system.
  const isShown = host().boot.platform === 'darwin' && folder === '/' ? /^[A-Z]/ : /^[^.]/;
  const shown = entries.filter(({ name }) => isShown.test(name));
  const areFolders = await Promise.all(
    shown.map(async ({ name, isDirectory, isSymbolicLink }) =>
      isSymbolicLink ? isDirectoryPath(joinPath(folder, name)) : isDirectory,
    ),
  );
  return shown.filter((_, index) => areFolders[index]).map(({ name }) => name);
}
