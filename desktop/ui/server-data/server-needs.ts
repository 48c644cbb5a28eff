// What the screen asks of the flows between a workspace and its server. The class answers for a program without them.
import { Injectable } from '@angular/core';
import { NEVER, type Observable } from 'rxjs';
import type { WorkdirValue } from '../core/index.ts';
import type { ProtoCmdSync } from '../schema/index.ts';

/** What syncing to the newest changelist would bring. */
export interface SyncPreview {
  getCanSync(): boolean;
  getSync(): ProtoCmdSync | undefined;
}

@Injectable({ providedIn: 'root' })
export class XQSyncService {
  readonly onLoadSyncPreview$: Observable<WorkdirValue<SyncPreview>> = NEVER;

  getSyncPreview(_workdir: string): WorkdirValue<SyncPreview> | null {
    return null;
  }
  async requestSyncPreview(_workdir: string): Promise<void> {}
}
