import { lstatSync } from 'node:fs';
import { withLock } from '../database.ts';
import { Failure } from '../failure.ts';
import type { Report } from '../reply.ts';
import { nameOf, ownPending } from '../server/changelists.ts';
import { ContentWriter } from '../server/contents.ts';
import { noteExchange } from '../server/exchanges.ts';
import { isExclusive } from '../server/file-type.ts';
import { noteHad } from '../server/have.ts';
import { openFiles, type OpenFile } from '../server/opened.ts';
import { findRevision } from '../server/revisions.ts';
import { shelvedFiles } from '../server/shelves.ts';
import { checkLocks, findConflicts, recordSubmit, type Submitted } from '../server/submission.ts';
import { planSync } from '../server/sync-plan.ts';
import type { Given } from '../settings.ts';
import { keepFiles } from '../store/keep.ts';
import { withLock as withStoreLock } from '../store/lock.ts';
import { objectPath } from '../store/objects.ts';
import { readState } from '../store/state.ts';
import type { Item } from '../store/tree.ts';
import { finishClosing } from './closing.ts';
import { openWork, type Work } from './work.ts';

interface Input extends Given {
  changelist: string | undefined;
  description: string | undefined;
  squash: boolean;
}

const isGoing = ({ action }: OpenFile): boolean => action.endsWith('delete');

/** Hands the open files of a changelist to the server as their newest revisions. It happens whole or not at all. */
export async function submitChangelist(input: Input, report: Report): Promise<{ body: object }> {
  const work = openWork(input);
  const { server } = work;
  const change = ownPending(work, input.changelist);
  const { number, head } = await withStoreLock(work.store.folder, async () => {
    finishClosing(work);
    const files = checkedFiles(work, change, input.description);
    const read = await readContents(work, files, report);
    const contents = new ContentWriter(server);
    for (const { hash } of read.values()) contents.share(hash, objectPath(work.store.folder, hash));
    contents.settle();
    const { hash } = readState(work.store).head;
    const done = withLock(server.db, () => {
      // Others may have submitted in the meantime.
      const refusal = conflicts(work, change, input.description, files);
      return refusal ?? record(work, change, input.description, files, read, hash);
    });
    if (done instanceof Failure) throw done;
    finishClosing(work, read);
    return { number: done, head: hash };
  });
  const warnings = input.squash && head ? await squashTo(input.workdir, head) : [];
  const submission = { change: nameOf(change), submittedChange: `${number}` };
  return { body: { submission, removeResult: { warnings }, activeVersion: head } };
}

/** Every other version goes. The submit stands whatever becomes of that. */
async function squashTo(workdir: string, hash: string): Promise<string[]> {
  const { squash } = await import('../store/squash.ts');
  try {
    await squash({ workdir, hash, mode: undefined });
    return [];
  } catch (error) {
    return [`The other versions were kept: ${(error as Error).message}`];
  }
}

/** The open files of a changelist, when nothing is known that keeps them from being submitted. */
function checkedFiles(work: Work, change: number, desc: string | undefined): OpenFile[] {
  const { server, client } = work;
  const files = [...openFiles(server, client.name, change).values()];
  const hasStream = server.db
    .prepare('SELECT 1 FROM openstream WHERE client = ? AND "change" = ?')
    .get(client.name, change);
  if (!files.length && !hasStream) throw new Failure('nothingToSubmit', 'There are no open files to submit.');
  if (change && shelvedFiles(server, change).length)
    throw new Failure(
      'submitHasShelf',
      `Changelist ${change} has shelved files. Delete the shelf before you submit it.`,
    );
  checkLocks(work, files);
  const refusal = withLock(server.db, () => conflicts(work, change, desc, files));
  if (refusal) throw refusal;
  return files;
}

const conflicts = (work: Work, change: number, desc = '', files: readonly OpenFile[]): Failure | undefined =>
  findConflicts(work, change, desc, files);

/** Keeps the files as they are now, and reads those again that change while they are read. */
async function readContents(work: Work, files: readonly OpenFile[], report: Report): Promise<Map<string, Item>> {
  const { view, store, inStore, paths } = work;
  const read = new Map<string, Item>();
  let missing = files.filter((file) => !isGoing(file));
  for (let tries = 0; missing.length && tries < 5; tries++) {
    report({ currentFile: paths.relative(view.toLocal(missing[0]!.path)!), progress: read.size / files.length });
    const places = new Map(missing.map((file) => [file, inStore(view.toLocal(file.path)!)]));
    const kept = await keepFiles(store, [...places.values()]);
    for (const [{ path }, place] of places) {
      const item = kept.get(place);
      if (!item) throw new Failure('fileNotOnDisk', `${path} is open here, but the file is gone.`);
      read.set(path, item);
    }
    missing = missing.filter(({ path }) => !isAsRead(paths.absolute(view.toLocal(path)!), read.get(path)!));
  }
  if (missing.length) throw new Failure('refused', `${missing[0]!.path} is being written to. Nothing was submitted.`);
  return read;
}

function isAsRead(path: string, { size, mtime }: Item): boolean {
  const stats = lstatSync(path, { throwIfNoEntry: false });
  return stats?.size === size && Math.trunc(stats.mtimeMs) === mtime;
}

function record(
  work: Work,
  change: number,
  desc: string | undefined,
  files: readonly OpenFile[],
  read: ReadonlyMap<string, Item>,
  version: string,
): number {
  const { server, client, view } = work;
  const { db } = server;
  const current = openFiles(server, client.name, change);
  if (current.size !== files.length || files.some(({ path }) => !current.has(path)))
    throw new Failure('refused', 'The changelist has changed meanwhile. Nothing was submitted.');
  checkLocks(work, files);
  const wasComplete = client.complete > 0 && !planSync(work).steps.length;
  const submitted = files.map((file): Submitted => {
    const item = read.get(file.path);
    return {
      ...file,
      type: item ? typeFor(file.type, item) : file.type,
      hash: item?.hash ?? '',
      size: item?.size ?? 0,
    };
  });
  const number = recordSubmit(work, change, desc, submitted);
  noteHad(
    server,
    client.name,
    files.map((file) => ({
      local: view.toLocal(file.path)!,
      path: file.path,
      rev: isGoing(file) ? 0 : findRevision(server, file.path)!.rev,
    })),
  );
  const close = [
    'INSERT OR IGNORE INTO closing SELECT client, path FROM opened WHERE client = ? AND "change" = ?',
    'DELETE FROM resolve WHERE client = ? AND path IN (SELECT path FROM opened WHERE client = resolve.client AND "change" = ?)',
    'DELETE FROM opened WHERE client = ? AND "change" = ?',
  ];
  // A submitted changelist may have got another number, and its files with it.
  for (const statement of close) db.prepare(statement).run(client.name, change && number);
  db.prepare('UPDATE client SET latest = ?, complete = ? WHERE name = ?').run(
    number,
    wasComplete ? number : client.complete,
    client.name,
  );
  db.prepare('UPDATE exchange SET kind = 0 WHERE client = ? AND "change" = ? AND kind = 2').run(client.name, number);
  if (version) noteExchange(server, client.name, version, number, 'submit');
  return number;
}

/** The type of a file as it is now: it may have become a link, or a program. */
function typeFor(type: string, item: Item): string {
  if (item.type === 'L') return 'symlink';
  const word = type.startsWith('symlink') ? 'binary' : type.split('+')[0]!;
  const letters = `${item.executable ? 'x' : ''}${isExclusive(type) ? 'l' : ''}`;
  return word + (letters && `+${letters}`);
}
