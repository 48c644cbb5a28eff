import { Injectable } from '@angular/core';
import { type Observable, Subject } from 'rxjs';

/** The panels that show lists of files, by the names of their elements. */
export const FilePanel = { Changeview: 'changeview', CommitviewManaged: 'commitview-managed' } as const;
export type FilePanel = (typeof FilePanel)[keyof typeof FilePanel];

/** Which panel the user works in. The other one gives up its selection, so that commands mean one place only. */
@Injectable({ providedIn: 'root' })
export class ActiveFilePanelStateService {
  private active: FilePanel | null = null;
  private readonly activated = new Subject<FilePanel>();
  readonly onPanelActivated$: Observable<FilePanel> = this.activated;

  activate(panel: FilePanel): void {
    if (panel === this.active) return;
    this.active = panel;
    this.activated.next(panel);
  }
}
