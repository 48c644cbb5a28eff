import { withLock } from '../database.ts';
import type { Report } from '../reply.ts';
import { submittedChangelists } from '../server/changelists.ts';
import { forbidWriting } from '../server/disk.ts';
import { noteExchange, syncedAt } from '../server/exchanges.ts';
import { closeFile, openFiles } from '../server/opened.ts';
import { checkWay, planSync, type SyncPlan, type SyncStep, type Wanted } from '../server/sync-plan.ts';
import { groundOf, setGround } from '../store/ground.ts';
import { withLock as withStoreLock } from '../store/lock.ts';
import { readIgnoreFile, Rules } from '../store/rules.ts';
import { topFolders } from '../store/scan.ts';
import { readState, type State } from '../store/state.ts';
import { sameContent, type Edit } from '../store/tree.ts';
import { removeVersionFiles, writeVersion } from '../store/version-files.ts';
import type { Version } from '../store/version-list.ts';
import { addVersion } from '../store/versions.ts';
import { markMoment } from '../store/working-copy.ts';
import { beginBringing, contentOnDisk, itemOf, supply, type Bringing } from './bringing.ts';
import { finishClosing } from './closing.ts';
import { follow, isEdited, layFoundation, renewFoundation, rootOf, Trees, type Layers, type Settle } from './layers.ts';
import { readNotes, writeNotes } from './notes.ts';
import { progressOf } from './progress.ts';
import { sortSteps } from './sorting.ts';
import { comeInLine, noteArrived, settleStand, textOf } from './standing.ts';
import { type Work } from './work.ts';

export interface How {
  report: Report;
  /** What becomes of the versions: one more on top, another one below all, or the same ones. */
  versions: 'stack' | 'rebase' | 'same';
}

/** Brings the files to what is wanted. Returns the hash of the current version afterwards. */
export function bring(work: Work, wanted: Wanted, how: How): Promise<string> {
  const { store, client, server, scope } = work;
  const isWhole = how.versions !== 'same';
  const scoped: Wanted = isWhole && scope ? { ...wanted, places: [scope] } : wanted;
  return withStoreLock(store.folder, async () => {
    finishClosing(work);
    const state = readState(store);
    await comeInLine(work, state);
    const versions = state.versions.hashes;
    // The disk's clock needs a moment to move on, and planning takes as long.
    const [since, plan] = await Promise.all([markMoment(store.folder), planLater(work, scoped)]);
    if (wanted.force) giveUpOpenFiles(work, plan, isWhole);
    else checkWay(work, plan, isWhole);
    const sorted = sortSteps(work, state, plan, wanted.force ?? false);
    const notes = readNotes(store);
    if (plan.steps.length || isWhole) {
      const editFor = ({ local, to }: SyncStep): Edit => [work.inStore(local), to && itemOf(to)];
      const coming = plan.steps.map(editFor);
      const batches = batchesOf(sorted.changed);
      const begin = (steps: readonly SyncStep[]): Bringing =>
        beginBringing(work, steps.map(editFor), { access: 'read', since, goesOn: false });
      // Other threads get new folders ready, while this one notes what is to come. None is in its place before that.
      await using first = begin(batches[0] ?? []);
      // Should this run be stopped, the next one has to know what came from the server and is no change of anybody here.
      writeNotes(store, { ...notes, begun: coming.map(([path]) => path) });
      noteArrived(work, []);
      const place = async (): Promise<void> => {
        let done = 0;
        for (const batch of batches) {
          await using files = done ? begin(batch) : first;
          const [from, part] = [done, batch.length].map((count) => count / sorted.changed.length);
          await files.finish(progressOf(work, how.report, from, part));
          noteSteps(work, batch);
          done += batch.length;
        }
      };
      const rules = new Rules(state.tracked, readIgnoreFile(store.root));
      const isTracked = ([path]: Edit): boolean => rules.covers(path);
      const kept = new Map(sorted.kept.map(({ local }) => [work.inStore(local), contentOnDisk(work, local)]));
      const settle = takeIn(work, state, { ...how, change: plan.change, coming, kept, isTracked });
      // The disk takes its time with the versions while the files get their places.
      await together([supply(work, coming.filter(isTracked)), settle(), place()]);
      for (const { local } of sorted.same) forbidWriting(work, local);
      noteSteps(work, [...sorted.same, ...sorted.kept]);
      settleStand(work, state);
      removeVersionFiles(
        store,
        versions.filter((hash) => !state.versions.has(hash)),
      );
    }
    withLock(server.db, () => {
      const update = server.db.prepare('UPDATE client SET latest = ?, complete = ? WHERE name = ?');
      // A workspace in a folder of the client workspace says nothing of the others.
      if (isWhole) update.run(plan.change, scope ? client.complete : plan.change, client.name);
      else if (wanted.rev) update.run(client.latest, 0, client.name);
    });
    writeNotes(store, { ...notes, begun: [], conflicts: [] });
    return state.head.hash;
  });
}

const planLater = async (work: Work, wanted: Wanted): Promise<SyncPlan> => planSync(work, wanted);

/** Waits until all have ended, also when one has failed. */
async function together(work: readonly Promise<void>[]): Promise<void> {
  await Promise.allSettled(work);
  await Promise.all(work);
}

/** Closes the files that somebody would rather have as they are on the server. New ones stay on the disk. */
function giveUpOpenFiles({ server, client, view }: Work, { steps }: SyncPlan, isWhole: boolean): void {
  const chosen = new Set(steps.map(({ local }) => view.toDepot(local)));
  withLock(server.db, () => {
    for (const path of openFiles(server, client.name).keys())
      if (isWhole || chosen.has(path)) closeFile(server, client.name, path);
  });
}

/** So many files, or so many bytes, are written before the server hears that they are there. */
const batchFiles = 20_000;
const batchBytes = 512 * 1024 * 1024;

function batchesOf(steps: readonly SyncStep[]): SyncStep[][] {
  const batches: SyncStep[][] = [];
  let bytes = batchBytes;
  // What goes goes first: it may make room for a folder.
  for (const step of [...steps.filter(({ to }) => !to), ...steps.filter(({ to }) => to)]) {
    if (bytes >= batchBytes || batches.at(-1)!.length >= batchFiles) {
      batches.push([]);
      bytes = 0;
    }
    batches.at(-1)!.push(step);
    bytes += step.to?.size ?? 0;
  }
  return batches;
}

/** Tells the server what the workspace has now. */
function noteSteps(work: Work, steps: readonly SyncStep[]): void {
  const files = steps.map(({ local, to }) => ({
    local,
    path: to?.path ?? work.view.toDepot(local) ?? '',
    rev: to?.rev ?? 0,
  }));
  noteArrived(work, files);
}

interface Arriving extends Pick<How, 'versions'> {
  /** The changelist that the sync leads to. */
  change: number;
  /** All files that the server gives anew, or takes away. */
  coming: readonly Edit[];
  /** Those of them that stay as they are on disk, with their contents. */
  kept: ReadonlyMap<string, string>;
  isTracked(edit: Edit): boolean;
}

/**
 * Prepares the versions for what comes from the server. The folder always stands on the current version: where that one has
 * changed a file itself, and the file is replaced, what came becomes a version on top.
 */
function takeIn(work: Work, state: State, { versions, change, coming, kept, isTracked }: Arriving): Settle {
  const { store } = work;
  const trees = new Trees(store.folder);
  const given = trees.edit(state.given ?? '', coming);
  const number = versions === 'same' ? 0 : newestHere(work, change);
  const head = state.versions.get(state.head.hash);
  const stacks = versions === 'stack' && head !== undefined;
  const root = rootOf(state);
  const showsServer = root && !isEdited(trees, state, root);
  const settled = stacks ? nothing : follow(store, state, trees, given);
  const now: Layers = { tree: head?.tree ?? '', ground: groundOf(state, head) };
  const next = stacks ? trees.over(now, given) : now;
  const arrived = coming.filter(([path]) => !kept.has(path));
  const replaced = arrived.filter(
    (edit) => isTracked(edit) && !sameContent(trees.reader.file(next.tree, edit[0]), edit[1]),
  );
  // Whoever keeps a file as it is, and as it was saved, has seen what the server has: it counts as made of that.
  const over = coming.filter(
    ([path]) => kept.has(path) && kept.get(path) === (trees.reader.file(next.tree, path)?.hash ?? ''),
  );
  const top: Layers = {
    tree: trees.edit(next.tree, replaced),
    ground: trees.edit(trees.edit(next.ground, replaced), over),
  };
  const stage =
    state.stage &&
    trees.edit(stacks ? trees.over({ tree: state.stage, ground: now.ground }, given).tree : state.stage, replaced);
  state.given = given;
  const isNews = stacks
    ? top.tree !== now.tree ||
      top.ground !== now.ground ||
      syncedAt(work.server, work.client.name, head.hash) !== number
    : replaced.length > 0;
  return async () => {
    await trees.writer.settle();
    await settled();
    const message = number ? textOf(work, number) : 'Files from the server';
    if (!stacks && (versions !== 'same' || !root))
      found(work, state, { root: showsServer ? root : undefined, number, given });
    if (head && isNews) {
      const { hash } = addVersion(store, state, top.tree, message, { ground: top.ground });
      if (number) noteExchange(work.server, work.client.name, hash, number, 'sync');
    } else if (head && over.length) {
      const current = state.versions.get(state.head.hash)!;
      setGround(current, top.ground, groundOf(state, state.versions.get(current.parent)));
      writeVersion(store, current);
    }
    state.stage = stage === topFolders(state).head ? null : stage;
  };
}

const nothing: Settle = async () => {};

/** Has the first version show the state of the server: the one that did so already, or a new one below all others. */
function found(
  work: Work,
  state: State,
  { root, number, given }: { root: Version | undefined; number: number; given: string },
): void {
  const { server, client, store } = work;
  const before = root && syncedAt(server, client.name, root.hash);
  if (root && before === (number || undefined)) return;
  const text = number ? textOf(work, number) : '';
  // A name that somebody gave it counts.
  const isNamed = root?.message && root.message !== (before && textOf(work, before));
  const version = root
    ? renewFoundation(state, root, isNamed ? root.message : text)
    : layFoundation(state, text, given);
  writeVersion(store, version);
  if (number) noteExchange(server, client.name, version.hash, number, 'sync');
}

/** The newest changelist up to this one that has files in the client workspace; 0 for none. */
function newestHere({ server, view }: Work, change: number): number {
  const [newest] = submittedChangelists(server, view.rangesBelow(''), { from: change, limit: 1 });
  return newest?.number ?? 0;
}
