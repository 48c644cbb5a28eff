import { Injectable } from '@angular/core';
import { type Observable, Subject } from 'rxjs';
import { type FileSelection, parentPath, type VersionViewSelection } from '../../core/index.ts';

export interface SelectedVersion {
  workdir: string;
  hash: string;
}

/** Which version is looked through, and where in it. Folders are paths in the version; its root is the empty text. */
@Injectable({ providedIn: 'root' })
export class VersionViewStateService implements VersionViewSelection {
  private version: SelectedVersion = { workdir: '', hash: '' };
  private file: FileSelection = {};
  private cwd = '';
  private open = false;
  private readonly versionSelected = new Subject<SelectedVersion>();
  private readonly fileSelected = new Subject<FileSelection>();
  private readonly moved = new Subject<string>();
  private readonly opened = new Subject<void>();
  private readonly closed = new Subject<void>();

  readonly onSelectVersionHash$: Observable<SelectedVersion> = this.versionSelected;
  readonly onSelectFile$: Observable<FileSelection> = this.fileSelected;
  readonly onNavigateDir$: Observable<string> = this.moved;
  readonly onOpenVersionView$: Observable<void> = this.opened;
  readonly onCloseVersionView$: Observable<void> = this.closed;

  selectVersion({ workdir, hash }: SelectedVersion): void {
    this.version = { workdir, hash };
    this.versionSelected.next(this.version);
  }

  clearVersionSelection(): void {
    this.selectVersion({ workdir: '', hash: '' });
  }

  getSelectedVersion(): SelectedVersion {
    return this.version;
  }

  selectFile(selection: FileSelection): void {
    this.file = selection;
    this.fileSelected.next(selection);
  }

  clearFileSelection(): void {
    this.selectFile({});
  }

  getSelectedFile(): FileSelection {
    return this.file;
  }

  navigateToRelpath(relpath: string): void {
    this.cwd = relpath;
    this.moved.next(relpath);
  }

  navigateUp(): void {
    this.navigateToRelpath(parentPath(this.cwd));
  }

  getCwd(): string {
    return this.cwd;
  }

  openVersionViewWindow(): void {
    this.open = true;
    this.opened.next();
  }

  closeVersionViewWindow(): void {
    this.open = false;
    this.closed.next();
  }

  isOpen(): boolean {
    return this.open;
  }

  /** For a dialog that shows the version. Nobody hears of it, or the screen under the dialog would show it as well. */
  markOpen(open: boolean): void {
    this.open = open;
  }
}
