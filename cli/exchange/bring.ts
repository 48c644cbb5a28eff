import { withLock } from '../database.ts';
import type { Report } from '../reply.ts';
import { findChangelist } from '../server/changelists.ts';
import { forbidWriting } from '../server/disk.ts';
import { noteExchange, syncedAt } from '../server/exchanges.ts';
import { hadAt, hadBelow, noteHad, type Had } from '../server/have.ts';
import { closeFile, openFiles } from '../server/opened.ts';
import { changedSince, checkWay, planSync, type SyncPlan, type SyncStep, type Wanted } from '../server/sync-plan.ts';
import { isSafePath } from '../server/view.ts';
import { withLock as withStoreLock } from '../store/lock.ts';
import { readIgnoreFile, Rules } from '../store/rules.ts';
import { readState, writeState, type State } from '../store/state.ts';
import type { Edit, Item } from '../store/tree.ts';
import { removeVersionFiles } from '../store/version-files.ts';
import { markMoment } from '../store/working-copy.ts';
import { beginBringing, itemOf, supply, type Bringing } from './bringing.ts';
import { finishClosing } from './closing.ts';
import { readNotes, writeNotes } from './notes.ts';
import { noteOrigins } from './origins.ts';
import { progressOf } from './progress.ts';
import { beginAnew, replay, rootOf, stack, type Settle } from './replay.ts';
import { sortSteps } from './sorting.ts';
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
    const versions = state.versions.hashes;
    // The disk's clock needs a moment to move on, and planning takes as long.
    const [since, plan] = await Promise.all([markMoment(store.folder), planLater(work, scoped)]);
    const notes = readNotes(store);
    let { origins = {} } = notes;
    if (wanted.force) giveUpOpenFiles(work, plan, isWhole);
    else checkWay(work, plan, isWhole);
    if (plan.steps.length || notes.begun?.length) {
      const sorted = sortSteps(work, state, plan, wanted.force ?? false);
      const editFor = ({ local, to }: SyncStep): Edit => [work.inStore(local), to && itemOf(to)];
      const planned = plan.steps.map(editFor);
      const coming = notes.begun?.length ? [...new Map([...broughtBefore(work, notes.begun), ...planned])] : planned;
      const batches = batchesOf(sorted.changed);
      const begin = (steps: readonly SyncStep[]): Bringing =>
        beginBringing(work, steps.map(editFor), { access: 'read', since, goesOn: false });
      // Other threads get new folders ready, while this one notes what is to come. None is in its place before that.
      await using first = begin(batches[0] ?? []);
      // Should this run be stopped, the next one has to know what came from the server and is no change of anybody here.
      writeNotes(store, { ...notes, begun: coming.map(([path]) => path) });
      const rules = new Rules(state.tracked, readIgnoreFile(store.root));
      const edits = coming.filter(([path]) => rules.covers(path));
      const left = new Set(sorted.kept.map(({ local }) => work.inStore(local)));
      const onDisk = left.size ? edits.filter(([path]) => !left.has(path)) : edits;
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
      const { taken, settle } = noteInVersions(work, state, plan.change, how.versions, edits, onDisk);
      // The disk takes its time with the versions while the files get their places.
      await together([supply(work, taken), settle(), place()]);
      origins = noteOrigins(work, state, plan.steps, origins);
      for (const { local } of sorted.same) forbidWriting(work, local);
      noteSteps(work, [...sorted.same, ...sorted.kept]);
      writeState(store, state);
      removeVersionFiles(
        store,
        versions.filter((hash) => !state.versions.has(hash)),
      );
    }
    withLock(server.db, () => {
      const update = server.db.prepare('UPDATE client SET latest = ?, complete = ? WHERE name = ?');
      if (isWhole) update.run(plan.change, plan.change, client.name);
      else if (wanted.rev) update.run(client.latest, 0, client.name);
    });
    writeNotes(store, { ...notes, begun: [], conflicts: [], origins });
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
function noteSteps({ server, client, view }: Work, steps: readonly SyncStep[]): void {
  const files = steps.map(({ local, to }) => ({
    local,
    path: to?.path ?? view.toDepot(local) ?? '',
    rev: to?.rev ?? 0,
  }));
  withLock(server.db, () => noteHad(server, client.name, files));
}

/** Prepares the versions for what comes from the server, and says what they will refer to. */
function noteInVersions(
  work: Work,
  state: State,
  change: number,
  versions: How['versions'],
  edits: readonly Edit[],
  onDisk: readonly Edit[],
): { taken: readonly Edit[]; settle: Settle } {
  const { server, client, store } = work;
  const root = rootOf(state);
  const isNew = versions !== 'same' && change > 0;
  const message = isNew ? findChangelist(server, change).desc.trim() || `Changelist ${change}` : '';
  if (isNew && versions === 'stack' && root) {
    if (syncedAt(server, client.name, state.head.hash) === change)
      return { taken: onDisk, settle: replay(store, state, [], onDisk) };
    const settle = stack(store, state, message, onDisk);
    return {
      taken: onDisk,
      async settle() {
        await settle();
        noteExchange(server, client.name, state.head.hash, change, 'sync');
      },
    };
  }
  const synced = root && syncedAt(server, client.name, root.hash);
  if (isNew && synced !== change) {
    const hash = beginAnew(state, message, synced === undefined ? '' : root!.hash);
    noteExchange(server, client.name, hash, change, 'sync');
  }
  if (!rootOf(state)) return { taken: [], settle: async () => {} };
  // The first version holds all that the workspace has from the server, also by its own submits and by other syncs.
  const had = hadEdits(work, state, synced);
  const changes = had.length ? [...new Map([...had, ...edits])] : edits;
  return { taken: changes, settle: replay(store, state, changes, onDisk) };
}

/** What became of files with which a sync had begun that was stopped. */
function broughtBefore(work: Work, paths: readonly string[]): Edit[] {
  const locals = paths.map(work.fromStore);
  const had = new Map(hadAt(work.server, work.client.name, locals).map((each) => [each.local, each]));
  return paths.map((path, i) => [path, itemNow(had.get(locals[i]!))]);
}

const itemNow = (had: Had | undefined): Item | undefined => had && itemOf({ ...had, time: Date.now() });

/** What the workspace has from the server now of files that were submitted since a changelist; of all without one. */
function hadEdits(work: Work, state: State, since: number | undefined): Edit[] {
  const { server, client, store, scope, inStore } = work;
  const rules = new Rules(state.tracked, readIgnoreFile(store.root));
  const changed = since === undefined ? [] : [...changedSince(work, since)];
  const had =
    since === undefined
      ? hadBelow(server, client.name, scope)
      : new Map(hadAt(server, client.name, changed).map((each) => [each.local, each]));
  return [...new Set([...changed, ...had.keys()])].flatMap((local): Edit[] => {
    const file = had.get(local);
    const path = inStore(local);
    const isOurs = isSafePath(local) && rules.covers(path);
    return isOurs ? [[path, itemNow(file)]] : [];
  });
}
