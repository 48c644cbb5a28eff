import { Injectable, signal } from '@angular/core';
import { type Observable, Subject } from 'rxjs';

/** The panels that show lists of files, by the names of their elements. */
export const FilePanel = { Changeview: 'changeview', CommitviewManaged: 'commitview-managed' } as const;
export type FilePanel = (typeof FilePanel)[keyof typeof FilePanel];

/** Which panel the user works in. The other one gives up its selection, so that commands mean one place only. */
@Injectable({ providedIn: 'root' })
export class ActiveFilePanelStateService {
  private readonly current = signal<FilePanel | null>(null);
  readonly active = this.current.asReadonly();
  private readonly activated = new Subject<FilePanel>();
  readonly onPanelActivated$: Observable<FilePanel> = this.activated;

  activate(panel: FilePanel): void {
    if (panel === this.current()) return;
    this.current.set(panel);
    this.activated.next(panel);
  }
}
