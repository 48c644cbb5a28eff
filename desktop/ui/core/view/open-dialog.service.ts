import { inject, Injectable } from '@angular/core';
import { MatDialog } from '@angular/material/dialog';
import type { OpenDialogOptions } from '../../../app/shared/bridge.ts';
import { isDirectoryPath } from '../files/file-system.ts';
import { parentPath } from '../files/paths.ts';
import { CrashReports } from '../log/analytics.ts';
import { host } from '../system/host.ts';
import { FolderPickerComponent, type FolderPickerData } from './folder-picker.component.ts';
import { openDialog } from './open-dialog.ts';

/** Asks for files and folders in a dialog of the system. */
@Injectable({ providedIn: 'root' })
export class OpenDialogService {
  private readonly dialog = inject(MatDialog);
  private readonly crashReports = inject(CrashReports);

  /** The chosen paths, or nothing. The window takes neither clicks nor keys until the dialog has closed. */
  async showBlockingOpenDialog(wanted: OpenDialogOptions): Promise<string[] | undefined> {
    this.crashReports.setSpanAttribute('orvik.expected_blocking_dialog', true);
    const options = wanted.defaultPath ? { ...wanted, defaultPath: await nearestFolder(wanted.defaultPath) } : wanted;
    const focused = document.activeElement as HTMLElement | null;
    document.body.inert = true;
    try {
      return (await host().call('showOpenDialog', options)) ?? undefined;
    } catch (error) {
      // "No such function": this system has no dialog for folders.
      if ((error as { code?: string }).code !== 'ENOSYS') throw error;
    } finally {
      document.body.inert = false;
      focused?.focus();
    }
    return this.pickFolder(options);
  }

  private async pickFolder({ title, defaultPath, properties }: OpenDialogOptions): Promise<string[] | undefined> {
    const data: FolderPickerData = {
      title: title ?? 'Choose a Folder',
      startsAt: defaultPath || host().boot.home,
      mayCreate: properties?.includes('createDirectory') ?? false,
    };
    const folder = await openDialog<string>(this.dialog, FolderPickerComponent, data);
    return folder === undefined ? undefined : [folder];
  }
}

/** A dialog can only begin in a folder that is there. */
async function nearestFolder(path: string): Promise<string> {
  const parent = parentPath(path);
  return parent === path || (await isDirectoryPath(path)) ? path : nearestFolder(parent);
}
