import { ErrorCategory, ErrorCodeSync, errorTextFor, OrvikError } from '../backend/index.ts';
import { ProtoCmdFetchSync, type ProtoCmdSync } from '../schema/index.ts';

/** What a sync would bring, to whatever it leads. */
export type SyncPreviewReply = ProtoCmdSync | ProtoCmdFetchSync;

const nothingInTheWay = -1;

/** What a sync would bring, or what stands in its way. */
export class SyncPreview {
  private readonly syncErrorCode: number;
  private readonly sync: SyncPreviewReply;

  private constructor(syncErrorCode: number, sync: SyncPreviewReply) {
    this.syncErrorCode = syncErrorCode;
    this.sync = sync;
  }

  static buildCanSync(sync: SyncPreviewReply): SyncPreview {
    return new SyncPreview(nothingInTheWay, sync);
  }

  static buildCannotSync(code: ErrorCodeSync): SyncPreview {
    const sync = new ProtoCmdFetchSync();
    sync.setChange('0');
    sync.setTotalfilecount('0');
    sync.setTotalfilesize('0');
    return new SyncPreview(code, sync);
  }

  getCanSync(): boolean {
    return this.syncErrorCode === nothingInTheWay;
  }

  /** One of `ErrorCodeSync`, or -1 while nothing is in the way. */
  getSyncErrorCode(): number {
    return this.syncErrorCode;
  }

  getSync(): SyncPreviewReply {
    return this.sync;
  }
}

const isNone = (amount: string): boolean => amount === '' || amount === '0';

/** Whether a reply counts files or bytes at all. */
export const hasAmounts = (sync: SyncPreviewReply): boolean =>
  !isNone(sync.getTotalfilecount()) || !isNone(sync.getTotalfilesize());

/** What stands in the way of a sync; nothing when the way is free. */
export const describeObstacle = (preview: SyncPreview): string =>
  preview.getCanSync() ? '' : errorTextFor(ErrorCategory.Sync, preview.getSyncErrorCode());

const obstacles: readonly number[] = [ErrorCodeSync.ErrorCodeSync_FileOpen, ErrorCodeSync.ErrorCodeSync_MustResolve];

/** A refusal because of open files or of conflicts is an answer too. */
export async function previewOf(query: () => Promise<SyncPreviewReply>): Promise<SyncPreview> {
  try {
    return SyncPreview.buildCanSync(await query());
  } catch (error) {
    if (!(error instanceof OrvikError) || error.category !== ErrorCategory.Sync) throw error;
    if (error.code === undefined || !obstacles.includes(error.code)) throw error;
    return SyncPreview.buildCannotSync(error.code as ErrorCodeSync);
  }
}
