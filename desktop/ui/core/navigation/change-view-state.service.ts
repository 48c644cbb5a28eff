import { Injectable } from '@angular/core';
import { AnnouncedValue } from './announced-value.ts';
import type { FileSelection } from './file-selection.ts';

/** What is selected in the file browser, and which files it leaves out. */
@Injectable({ providedIn: 'root' })
export class ChangeViewStateService {
  private readonly selection = new AnnouncedValue<FileSelection>({});
  private readonly changedFiles = new AnnouncedValue(false);
  private readonly ignoredFiles = new AnnouncedValue(false);
  private readonly openFiles = new AnnouncedValue(false);
  private readonly lockedFiles = new AnnouncedValue(false);

  readonly onSelectFile$ = this.selection.onSet$;
  readonly onFilterChangedFiles$ = this.changedFiles.onSet$;
  readonly onFilterIgnoredFiles$ = this.ignoredFiles.onSet$;
  readonly onFilterOpenFiles$ = this.openFiles.onSet$;
  readonly onFilterLockedFiles$ = this.lockedFiles.onSet$;

  selectFile(selection: FileSelection): void {
    this.selection.set(selection);
  }

  clear(): void {
    this.selection.set({});
  }

  getSelectedFile(): FileSelection {
    return this.selection.get();
  }

  setFilterChangedFiles(on: boolean): void {
    this.changedFiles.set(on);
  }

  getFilterChangedFiles(): boolean {
    return this.changedFiles.get();
  }

  setFilterIgnoredFiles(on: boolean): void {
    this.ignoredFiles.set(on);
  }

  getFilterIgnoredFiles(): boolean {
    return this.ignoredFiles.get();
  }

  setFilterOpenFiles(on: boolean): void {
    this.openFiles.set(on);
  }

  getFilterOpenFiles(): boolean {
    return this.openFiles.get();
  }

  setFilterLockedFiles(on: boolean): void {
    this.lockedFiles.set(on);
  }

  getFilterLockedFiles(): boolean {
    return this.lockedFiles.get();
  }
}
