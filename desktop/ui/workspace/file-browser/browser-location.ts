import { computed, Injectable, signal } from '@angular/core';
import { type DiskNavigation, emptyNavigation } from '../../core/index.ts';

/** The folder that the file browser shows. */
@Injectable()
export class BrowserLocation {
  readonly activeNav = signal<DiskNavigation>(emptyNavigation());
  readonly isInWorkspace = computed(() => this.activeNav().isInWorkspace);
  /** From the workspace's root; "." is the root itself. */
  readonly activeDirRelPath = computed(() => this.activeNav().workspaceRelPath || '.');
}
