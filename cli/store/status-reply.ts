import {
  ProtoCmdStatus,
  ProtoStatusDelta,
  ProtoStatusDeltaInfo,
  ProtoStatusItem,
} from '../../desktop/ui/schema/index.ts';
import type { Found } from './scan.ts';

/** Both sides of a file say that it is one, also when it is a link: anything else counts as a folder. */
const file = new ProtoStatusDeltaInfo();
file.setType('F');
const fileDelta = new ProtoStatusDelta();
fileDelta.setHeadtostage(file);
fileDelta.setStagetoworkdir(file);

export function statusItem({ path, state, isFolder }: Found): ProtoStatusItem {
  const item = new ProtoStatusItem();
  item.setPath(path);
  item.setStatus(state);
  if (!isFolder) item.setStatusdelta(fileDelta);
  return item;
}

/** Some hundred thousand changes would be as many records, so these are made a part at a time. */
class StatusReply extends ProtoCmdStatus {
  private readonly found: readonly Found[];

  constructor(found: readonly Found[]) {
    super();
    this.found = found;
  }

  override getStatusesMap(): Map<string, ProtoStatusItem> {
    return recordOf(this.found).getStatusesMap();
  }

  override toObject(): ReturnType<ProtoCmdStatus['toObject']> {
    return recordOf(this.found).toObject();
  }

  *serializeParts(): Generator<Uint8Array> {
    for (let i = 0; i < this.found.length; i += partSize)
      yield recordOf(this.found.slice(i, i + partSize)).serializeBinary();
  }
}

const partSize = 10_000;

function recordOf(found: readonly Found[]): ProtoCmdStatus {
  const record = new ProtoCmdStatus();
  for (const each of found) record.getStatusesMap().set(each.path, statusItem(each));
  return record;
}

export const statusReply = (found: Found[]): ProtoCmdStatus =>
  new StatusReply(found.sort((a, b) => (a.path < b.path ? -1 : 1)));
