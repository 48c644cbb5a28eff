import { Injectable } from '@angular/core';
import { type Observable, Subject } from 'rxjs';
import { AnnouncedValue } from './announced-value.ts';
import type { FileSelection } from './file-selection.ts';

/** Whether the preview pane is open, and which file it shows. */
@Injectable({ providedIn: 'root' })
export class FilePreviewStateService {
  private open = false;
  private readonly selection = new AnnouncedValue<FileSelection>({});
  private readonly opened = new Subject<void>();
  private readonly closed = new Subject<void>();

  readonly onSelectPreviewFile$ = this.selection.onSet$;
  readonly onOpenFilePreview$: Observable<void> = this.opened;
  readonly onCloseFilePreview$: Observable<void> = this.closed;

  selectFile(selection: FileSelection): void {
    this.selection.set(selection);
  }

  clear(): void {
    this.selection.set({});
  }

  getSelectedFile(): FileSelection {
    return this.selection.get();
  }

  isOpen(): boolean {
    return this.open;
  }

  openPreviewWindow(): void {
    this.open = true;
    this.opened.next();
  }

  closePreviewWindow(): void {
    this.open = false;
    this.closed.next();
  }
}
