import { inject, Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import { DiskNavigationService, onceQuiet, shareNews } from '../../core/index.ts';
import { OvkWorkspaceService } from './ovk-workspace.service.ts';

/** Keeps the windows that show the same workspace of one mind about its versions, experiments and files. */
@Injectable({ providedIn: 'root' })
export class OtherWindowsStores {
  private readonly ovkWorkspaceService = inject(OvkWorkspaceService);
  private readonly diskNavigationService = inject(DiskNavigationService);

  /** From now on for as long as the window is open. */
  listen(): void {
    const heard = new Subject<string>();
    shareNews('stores', this.ovkWorkspaceService.onChange$, (workdir) => heard.next(workdir));
    heard.pipe(onceQuiet()).subscribe((workdir) => {
      // Any other one is read anew when the window goes there.
      if (workdir === this.diskNavigationService.getCurrentNavigation().workspacePath) void this.readAnew(workdir);
    });
  }

  /** The screen says what couldn't be read. */
  private async readAnew(workdir: string): Promise<void> {
    const { ovkWorkspaceService: store } = this;
    await Promise.allSettled([store.reloadForOthers(workdir), store.status(workdir)]);
  }
}
