import {
  ProtoCmdStatus,
  ProtoStatusDelta,
  ProtoStatusDeltaInfo,
  ProtoStatusItem,
} from '../../desktop/ui/schema/index.ts';
import { scan, scanOne, type Found } from './scan.ts';
import { openStore, pathIn, readState } from './state.ts';
import { Bit } from './status-bits.ts';
import { findVersion } from './timeline.ts';

interface StatusInput {
  workdir: string;
  path: string | undefined;
  filter: readonly string[];
  changed: boolean;
  'changed-only': boolean;
  'full-workspace': boolean;
  'ignored-only': boolean;
  'base-target': string | undefined;
}

export async function status(input: StatusInput): Promise<ProtoCmdStatus> {
  const store = openStore(input.workdir);
  const state = readState(store);
  const base = input['base-target'];
  if (base) Object.assign(state, { head: { hash: findVersion(state, base).hash, target: '' }, stage: null });
  const everything = input['full-workspace'];
  const path = input.path === undefined ? undefined : pathIn(store, input.path);
  if (input['ignored-only'])
    return reply(scanOne(store, state, path ?? '').filter((each) => each.state === Bit.ignored));
  const listed = (each: Found): boolean => everything || !(each.state & Bit.excluded);
  if (input.filter.includes('DirectoryOnly')) return reply(scanOne(store, state, path ?? '').filter(listed));
  // With everything tracked nobody needs to be told which files are.
  const all = state.tracked.some(([each, on]) => !each && on);
  const untouched = !input.changed && !(input['changed-only'] && all);
  const found = await scan(store, state, { untouched, everything });
  const folders = input.filter.includes('Directories');
  const below = path ? `${path}/` : '';
  return reply(
    found.filter(
      (each) =>
        listed(each) &&
        (folders || !each.isFolder || each.state) &&
        (each.path.startsWith(below) || each.path === path),
    ),
  );
}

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

const reply = (found: Found[]): ProtoCmdStatus => new StatusReply(found.sort((a, b) => (a.path < b.path ? -1 : 1)));
