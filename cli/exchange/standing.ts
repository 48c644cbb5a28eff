import { relative } from 'node:path';
import { withLock } from '../database.ts';
import { allowWriting, fileFinder } from '../server/disk.ts';
import { hadBelow, noteHad } from '../server/have.ts';
import { closeFile, openFiles, putOpen, type OpenFile } from '../server/opened.ts';
import type { Given } from '../settings.ts';
import { withLock as withStoreLock } from '../store/working/change.ts';
import { differences, type Edit } from '../store/contents/tree.ts';
import { completeList } from '../store/state/found-versions.ts';
import { readState, writeState, type State } from '../store/state/state.ts';
import { removeVersionFiles } from '../store/state/version-files.ts';
import { touch } from '../store/working/touch.ts';
import { GivenUp } from '../store/working/unfinished.ts';
import { flushFiles, isAnyAtRisk } from '../store/working/written.ts';
import { takeInPresent, takePlaceOf } from './arrival.ts';
import { forgetBegun, isBegun, readBegun } from './begun.ts';
import { sentBefore } from './closing.ts';
import { allGiven, givenAt, type Content } from './server-contents.ts';
import { Trees } from './layers.ts';
import { meet } from './meeting.ts';
import { findArrived, lookWhichLies } from './stopped.ts';
import { tell } from './telling.ts';
import { hasTracked, supplyTracked } from './tracked-contents.ts';
import { aheadOf, putStand, standIn, standOf } from './stand.ts';
import { openWork, type Work } from './work.ts';

// The version store (`State.given`) and the server (its `have` table) both record which revisions are in the folder.
// After a restore or a switch the store is right, and the server's list is updated. During a sync or a submit it is the
// other way round. docs/versions-and-server.md tells the whole.

/** A file as it is in the workspace now: its depot path and revision, 0 for a file that is gone. */
export interface Arrived {
  local: string;
  path: string;
  rev: number;
}

/** Records revisions that are in the workspace now, on the server. `catchUp` then tells the version store. */
export function noteArrived(work: Work, files: readonly Arrived[]): void {
  withLock(work.server.db, () => {
    noteHad(work.server, work.client.name, files);
    putStand(work, aheadOf(standIn(work)));
  });
}

/**
 * The same for files that a sync has changed. Somebody who opened one before this was noted works on the revision that
 * lay there, not on the one that the server believed in.
 */
export function noteSynced(work: Work, files: readonly Arrived[]): void {
  const { server, client } = work;
  withLock(server.db, () => {
    noteArrived(work, files);
    const open = openFiles(server, client.name);
    if (!open.size) return;
    for (const { path, rev } of files) {
      const file = open.get(path);
      // A reconcile took the file for deleted by hand.
      if (file?.action === 'delete' && !rev) closeFile(server, client.name, path);
      else if (file && file.rev !== rev) putOpen(server, { ...file, rev, action: actionAt(file, rev) });
    }
  });
}

const actionAt = ({ action }: OpenFile, rev: number): OpenFile['action'] =>
  action === 'edit' && !rev ? 'add' : action === 'add' && rev ? 'edit' : action;

/**
 * Tells the version store of revisions that are in the workspace now, `submitted` from here or brought. Files without one
 * are gone.
 */
export async function catchUp(
  work: Work,
  state: State,
  files: Iterable<readonly [local: string, revision: Content | undefined]>,
  submitted?: number,
): Promise<void> {
  const coming = Array.from(files, ([local, revision]) => givenAt(work, local, revision)).flat();
  const sent = submitted ? { change: submitted, paths: new Set(coming.map(([path]) => path)) } : undefined;
  await takeInPresent(work, state, coming, sent);
  settleStand(work, state);
}

/** Saves the state, and marks both sides as equal. */
export function settleStand(work: Work, state: State): void {
  writeState(work.store, state);
  putStand(work, standOf(work, state));
  if (isBegun(work.store)) forgetBegun(work.store);
}

/** Updates whichever side is older, after a command that changed only one of them or was killed. */
export async function comeInLine(work: Work, state: State): Promise<void> {
  const { store } = work;
  const stand = standIn(work);
  const now = standOf(work, state);
  if (stand === now) return;
  completeList(store, state);
  const [, isAhead, head, told, scope = work.scope] = /^(ahead )?(\S*) (\S*) (.*)$/s.exec(stand) ?? [];
  const before = state.versions.hashes;
  if (isBegun(store)) {
    noteSynced(work, findArrived(work));
    // A run that was killed has noted nothing of what it had written.
    await flushFiles(
      store.root,
      readBegun(store).files.map(([path]) => path),
    );
  }
  if (state.given === undefined) await meet(work, state);
  else if (stand === aheadOf(now) || scope !== work.scope) await finish(work, state);
  else {
    // Out of the server's reach, a restore may have changed some files after a sync that was killed, and left others.
    if (isAhead) await lookWhichLies(work, state);
    if (head && !state.versions.get(head)) await takePlaceOf(head, work, state);
    await tell(work, state, isAhead ? undefined : told);
  }
  settleStand(work, state);
  removeVersionFiles(
    store,
    before.filter((hash) => !state.versions.has(hash)),
  );
}

/**
 * Takes the server's list over: after a sync or a submit that was killed, or one from the version store of another
 * folder. The versions take in the files that had arrived.
 */
async function finish(work: Work, state: State): Promise<void> {
  const { server, client, store, scope } = work;
  const trees = new Trees(store.folder);
  const given = trees.edit('', allGiven(work, hadBelow(server, client.name, scope).values()));
  await trees.writer.settle();
  const coming = Array.from(differences(trees.reader, state.given!, given), ({ path, to }): Edit => [path, to]);
  await takeInPresent(work, state, coming, sentBefore(work));
  await supplyTracked(work, state);
}

/**
 * Runs what goes by the server's list of revisions, once the versions and the server agree. Nobody else changes files
 * meanwhile.
 */
export function inLine<T>(work: Work, act: (state: State) => T | Promise<T>): Promise<T> {
  return withStoreLock(work.store.folder, async () => {
    const state = readState(work.store);
    await comeInLine(work, state);
    return act(state);
  });
}

/** Opens a workspace in which the versions and the server agree. */
export async function openInLine(input: Given): Promise<Work & { state: State }> {
  const work = openWork(input);
  const state = readState(work.store);
  if (standIn(work) === standOf(work, state) && !isAnyAtRisk(work.store.folder)) return { ...work, state };
  return inLine(work, (now) => ({ ...work, state: now }));
}

/**
 * Writes the lists of what the server gave once more, where the version store has lost some of them. Those of versions are
 * the same in every folder that nobody has changed.
 */
export async function rewriteGiven(input: Given): Promise<void> {
  const work = openWork(input);
  const trees = new Trees(work.store.folder);
  trees.edit('', allGiven(work, hadBelow(work.server, work.client.name, work.scope).values()));
  await trees.writer.settle();
}

/** Makes checked-out files writable, after a restore has brought them back read-only like all that the server gave. */
function openAgain(work: Work): void {
  const { server, client, store, view, paths } = work;
  const fileAt = fileFinder(work);
  const closed = [...openFiles(server, client.name).keys()].flatMap((path) => {
    const local = view.toLocal(path);
    const stats = local === undefined ? undefined : fileAt(local);
    return stats?.isFile() && !(stats.mode & 0o200) ? [local!] : [];
  });
  const places = closed.map((local) => relative(store.root, paths.absolute(local)));
  touch(store, places, () => closed.forEach((local) => allowWriting(work, local)));
}

/**
 * For commands that change only versions: updates the server's list if it can be reached, and fetches contents of files
 * that have become tracked.
 */
export async function meetServer(input: Given): Promise<void> {
  try {
    const { state, ...work } = await openInLine(input);
    const { store } = work;
    openAgain(work);
    if (hasTracked(store, state)) return;
    await withStoreLock(store.folder, async () => {
      const now = readState(store);
      await supplyTracked(work, now);
      writeState(store, now);
    });
  } catch (error) {
    if (error instanceof GivenUp) throw error;
    // Versions work without a server, also without a sound one. The next command that needs it meets the same failure.
  }
}
