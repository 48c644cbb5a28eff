import { ProtoSkippedFileResponse } from '../../desktop/ui/schema/index.ts';

/** Why a command left a file alone, as the client reads it. */
export const Reason = {
  showsNothing: 0,
  notOnServer: 1,
  changed: 2,
  exclusivelyOpen: 5,
  notOnDisk: 6,
  alreadyOpen: 8,
  notOpen: 10,
  lockedByOther: 12,
  unusableName: 13,
} as const;

/** The files that a command left alone. One is named as it was given, or as seen from the folder of the command. */
export class Skipped {
  readonly list: ProtoSkippedFileResponse[] = [];

  add(path: string, reason: keyof typeof Reason): void {
    const record = new ProtoSkippedFileResponse();
    record.setPath(path);
    record.setReason(Reason[reason]);
    this.list.push(record);
  }
}
