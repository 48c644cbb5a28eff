import {
  existsSync,
  lstatSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmdirSync,
  rmSync,
  writeFileSync,
  type Stats,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { Failure } from '../failure.ts';
import { Crew, tasksOf } from './crew.ts';
import { statsAt, temporaryPath } from './files.ts';
import type { Known } from './folder-scan.ts';
import { copyHelpers, inTasks } from './keep.ts';
import { digestOf, hashFile, objectPath } from './objects.ts';
import type { Placed, PlaceSetting } from './place-job.ts';
import { ignoreFile, readIgnoreFile, Rules } from './rules.ts';
import { learn } from './scan-cache.ts';
import { scan, topFolders } from './scan.ts';
import type { State, Store } from './state.ts';
import { removeUnlessChanged, type Moment } from './swap.ts';
import { Bit, modifiedBits, stagedModifiedBits, workingBits } from './status-bits.ts';
import { differences, sameContent, TreeReader, type Item } from './tree.ts';

/**
 * What happens to changes that are in no version. `safe` refuses to begin when there are any, `hard` drops them,
 * `keep-new` drops all but new files, `keep-changes` leaves every changed file as it is, and `merge` does so too but
 * refuses to begin when one of them would have to change.
 */
export type Mode = 'safe' | 'hard' | 'keep-new' | 'keep-changes' | 'merge';

/** What has to be done to the files of the workspace. */
export interface Plan {
  writes: [path: string, item: Item][];
  deletes: string[];
  /** Files changed after this moment are left alone: nobody can have meant them. */
  since?: Moment;
  /** Whether such files stay as changes. Otherwise the first one stops the work. */
  goesOn?: boolean;
  supply?: PlaceSetting['supply'];
  access?: PlaceSetting['access'];
}

const unsaved = Bit.added | Bit.stageAdded | modifiedBits | stagedModifiedBits;

/** Finds out what brings the working copy to a folder of a version. Only files that are looked after take part. */
export async function planRestore(store: Store, state: State, tree: string, mode: Mode): Promise<Plan> {
  const since = await markMoment(store.folder);
  const plan: Plan = { writes: [], deletes: [], since, goesOn: mode === 'hard' || mode === 'keep-new' };
  const found = await scan(store, state, { untouched: false, everything: false });
  const states = new Map(found.filter((each) => !each.isFolder).map((each) => [each.path, each.state]));
  const { head, stage } = topFolders(state);
  const reader = new TreeReader(store.folder);
  const rules = new Rules(state.tracked, readIgnoreFile(store.root));
  // What the version ignores would count as new after the restore, and as a change to drop with the next one.
  const later = new Rules([], ignoreFileIn(store, reader, tree));
  const fileAt = (top: string, path: string): Item | undefined => {
    const item = reader.find(top, path);
    return item?.type === 'D' ? undefined : item;
  };
  const paths = new Set(states.keys());
  for (const { path } of differences(reader, stage, tree)) paths.add(path);
  for (const path of paths) {
    if (!rules.covers(path)) continue;
    const bits = states.get(path) ?? 0;
    const [wanted, staged] = [fileAt(tree, path), fileAt(stage, path)];
    const isPresent = Boolean(bits & (Bit.added | modifiedBits)) || (!(bits & Bit.deleted) && staged !== undefined);
    if (!wanted && !isPresent) continue;
    if (isPresent && wanted) {
      const same = bits & workingBits ? holds(join(store.root, path), wanted) : staged!.hash === wanted.hash;
      if (same) continue;
    }
    if (isPresent && !fileAt(head, path) && later.isIgnored(path, false)) continue;
    if (mode === 'safe' && isPresent && bits & unsaved) throw uncommitted();
    if (mode === 'keep-new' && isPresent && !fileAt(head, path)) continue;
    if (mode === 'merge' && bits && !sameContent(fileAt(head, path), wanted)) throw uncommitted();
    if ((mode === 'merge' || mode === 'keep-changes') && bits) continue;
    if (wanted) plan.writes.push([path, wanted]);
    else plan.deletes.push(path);
  }
  return plan;
}

function ignoreFileIn({ folder }: Store, reader: TreeReader, tree: string): string {
  const item = reader.find(tree, ignoreFile);
  return item?.type === 'F' ? readFileSync(objectPath(folder, item.hash), 'utf8') : '';
}

/**
 * A moment on the clock of the disk that files changed from now on are younger than, and all others not. That clock
 * moves in steps of some milliseconds, so it takes a pause to tell them apart.
 */
export async function markMoment(folder: string): Promise<Moment> {
  const mark = temporaryPath(folder);
  writeFileSync(mark, '');
  const { ctimeMs } = lstatSync(mark);
  rmSync(mark);
  const moment: Moment = { disk: ctimeMs, here: Date.now() };
  await new Promise((resolve) => setTimeout(resolve, 15));
  return moment;
}

const uncommitted = (): Failure =>
  new Failure('uncommittedChanges', 'There are uncommitted changes. Please commit or revert them before proceeding.');

/** Whether a file has the content of an item. */
function holds(path: string, { type, size, hash }: Item): boolean {
  const stats = statsAt(path);
  if (type === 'L') return Boolean(stats?.isSymbolicLink()) && digestOf(readlinkSync(path)) === hash;
  return Boolean(stats?.isFile()) && stats!.size === size && hashFile(path) === hash;
}

/** Changes the files. Before the first one is touched, all that could stop it half-way has been looked at. */
export async function carryOut(store: Store, plan: Plan): Promise<void> {
  const { root, folder } = store;
  const { writes, deletes, since, goesOn, supply, access } = plan;
  for (const [path, { hash }] of supply ? [] : writes)
    if (!existsSync(objectPath(folder, hash)))
      throw new Failure('refused', `The stored content of "${path}" is missing, so nothing was restored.`);
  checkWay(root, plan);
  const emptied = new Set<string>();
  for (const path of deletes) {
    if (!removeUnlessChanged(join(root, path), since, temporaryPath(folder)) && !goesOn) throw changedMeanwhile(path);
    emptied.add(dirname(path));
  }
  for (const path of emptied) removeEmpty(root, path);
  if (!writes.length) return;
  const setting: PlaceSetting = { root, folder, since, supply, access };
  const crew = await Crew.start('place', setting, copyHelpers(writes.map(([, { size }]) => size)));
  const placed = (await crew.share<Placed[]>('place', tasksOf(inTasks(writes)))).flat();
  const facts = placed.flatMap((known, i): [string, Known][] => (known === 'changed' ? [] : [[writes[i]![0], known]]));
  learn(folder, facts);
  const changed = placed.indexOf('changed');
  if (changed >= 0 && !goesOn) throw changedMeanwhile(writes[changed]![0]);
}

const changedMeanwhile = (path: string): Failure =>
  new Failure('refused', `"${path}" was changed meanwhile and has been left as it is. Not everything is restored yet.`);

/** Refuses when a file that has to stay lies where a folder must be, or the other way round. */
function checkWay(root: string, { writes, deletes }: Plan): void {
  const going = new Set(deletes);
  const known = new Map<string, boolean>([['.', true]]);
  const isFree = (path: string): boolean => {
    let free = known.get(path);
    if (free === undefined) {
      free = isFree(dirname(path)) && canBeFolder(statsAt(join(root, path)), path);
      known.set(path, free);
    }
    return free;
  };
  const canBeFolder = (stats: Stats | undefined, path: string): boolean =>
    !stats || stats.isDirectory() || going.has(path);
  for (const [path] of writes) {
    const stats = isFree(dirname(path)) ? statsAt(join(root, path)) : undefined;
    const staying = stats?.isDirectory() ? firstFile(root, path, going) : undefined;
    if (!isFree(dirname(path)) || staying)
      throw new Failure('refused', `"${staying ?? dirname(path)}" is in the way of "${path}". Nothing was restored.`);
  }
}

/** The first file in a folder that is not about to go. */
function firstFile(root: string, folder: string, going: ReadonlySet<string>): string | undefined {
  for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
    const path = `${folder}/${entry.name}`;
    const found = entry.isDirectory() ? firstFile(root, path, going) : going.has(path) ? undefined : path;
    if (found) return found;
  }
  return undefined;
}

/** Removes a folder that holds nothing, and those above it that then hold nothing either. */
function removeEmpty(root: string, path: string): void {
  for (let at = path; at !== '.'; at = dirname(at)) {
    try {
      rmdirSync(join(root, at));
    } catch {
      // It holds something else, or has gone already.
      return;
    }
  }
}
