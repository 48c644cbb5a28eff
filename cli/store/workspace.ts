import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import {
  ProtoCmdCreateWorkspace,
  ProtoCreator,
  ProtoInfo,
  ProtoRepository,
  ProtoWorkspace,
} from '../../desktop/ui/schema/index.ts';
import { Failure } from '../failure.ts';
import { fill } from '../fill.ts';
import { absolute } from '../paths.ts';
import { statsAt } from './disk/files.ts';
import { newState } from './state/model.ts';
import { checkPlaces, isStore, openStore, readState, storeAt, writeState } from './state/state.ts';

/** The format version of new stores; the client offers to migrate older ones. */
const storeSchema = 2;

export async function createWorkspace(input: {
  folder: string;
  store: string | undefined;
  name: string | undefined;
}): Promise<ProtoCmdCreateWorkspace> {
  const root = absolute(input.folder);
  const store = storeAt(root);
  if (input.store && absolute(input.store) !== store.folder)
    throw new Failure('refused', 'A workspace can only keep its versions in its own folder.');
  if (!statsAt(store.folder)) makeFolder(store.folder);
  checkPlaces(store);
  for (const folder of ['objects', 'versions']) mkdirSync(join(store.folder, folder), { recursive: true });
  const { withLock } = await import('./working/change.ts');
  await withLock(store.folder, () => {
    if (isStore(store)) throw new Failure('refused', `There is already a workspace at ${input.folder}.`);
    if (readdirSync(join(store.folder, 'versions')).length)
      throw new Failure(
        'refused',
        `${store.folder} holds versions of a workspace whose state.json is missing. Restore that file, or move the folder away.`,
      );
    writeState(store, newState(input.name?.trim() || basename(root)));
  });
  return fill(new ProtoCmdCreateWorkspace(), { workdir: input.folder });
}

/** `mkdir` with `recursive` reports a misleading error on a read-only disk. */
function makeFolder(path: string): void {
  if (existsSync(path)) return;
  makeFolder(dirname(path));
  mkdirSync(path);
}

export function describeRepo({ workdir }: { workdir: string }): ProtoRepository {
  const store = openStore(workdir);
  return fill(new ProtoRepository(), {
    commondir: store.folder,
    // Return the caller's own spelling, since callers compare it.
    workdir: store.root === absolute(workdir) ? workdir : store.root,
    info: fill(new ProtoInfo(), {
      creator: fill(new ProtoCreator(), { name: 'orvik', schema: storeSchema }),
      workspace: fill(new ProtoWorkspace(), { name: readState(store).name }),
    }),
  });
}
