import type { Stats } from 'node:fs';
import {
  ProtoCmdReconcileAttributes,
  ProtoCmdReconcileFiles,
  ProtoCmdReconcileVersion,
  ProtoRename,
} from '../../desktop/ui/schema/index.ts';
import { withLock } from '../database.ts';
import { fill } from '../fill.ts';
import { ownPending } from '../server/changelists.ts';
import { allowWriting, fileFinder } from '../server/disk.ts';
import { noteExchange } from '../server/exchanges.ts';
import { isExecutable } from '../server/file-type.ts';
import { findHad, hadBelow, type Had } from '../server/have.ts';
import { findOpen, openFiles, type OpenFile } from '../server/opened.ts';
import { Opener } from '../server/opening.ts';
import { findRevision, isDeleted, revisionsAt } from '../server/revisions.ts';
import { placesOf } from '../server/site.ts';
import { isSafePath } from '../server/view.ts';
import type { Given } from '../settings.ts';
import { isText } from '../store/disk/disk-names.ts';
import { isFirstIgnoreFile, readIgnoreFile, Rules } from '../store/working/rules.ts';
import { scan, topFolders } from '../store/scan/scan.ts';
import { readState, type State } from '../store/state/state.ts';
import { Bit } from '../store/scan/status-bits.ts';
import { findVersion } from '../store/state/timeline.ts';
import { differences, TreeReader } from '../store/contents/tree.ts';
import { contentAt } from './server-contents.ts';
import { finishClosing } from './closing.ts';
import { openInLine } from './standing.ts';
import { openWork, type Work } from './work.ts';

// Each of these commands finds its own candidates; `openDifferent` opens those that differ from the server's revision.

type Input = Given & { changelist: string | undefined };

/** Opens what was added, edited, deleted or moved without a check out. */
export async function reconcileFiles(input: Input & { patterns: string[] }): Promise<ProtoCmdReconcileFiles> {
  const { state, ...work } = await openInLine(input);
  const places = placesOf(work, input.patterns.length ? input.patterns : ['...']);
  const isChosen = (local: string): boolean =>
    places.some((place) => !place || local === place || local.startsWith(`${place}/`));
  const paths = [...(await changedPaths(work, state)), ...(await untrackedPaths(work, state, places))];
  return filesReply(openDifferent(work, paths.filter(isChosen), input.changelist));
}

/** The same for all tracked files. Of a file moved into or out of them, both halves are opened. */
export async function reconcileIncluded(input: Input): Promise<ProtoCmdReconcileFiles> {
  const { state, ...work } = await openInLine(input);
  const rules = new Rules(state.tracked, readIgnoreFile(work.store.root));
  const isOpen = (local: string): boolean => !!findOpen(work.server, work.client.name, work.view.toDepot(local) ?? '');
  const changed = (await changedPaths(work, state)).filter(
    (local) => rules.covers(work.inStore(local)) || isOpen(local),
  );
  const others = changed.length ? await untrackedPaths(work, state, ['']) : [];
  return filesReply(openDifferent(work, changed, input.changelist, others));
}

const filesReply = ({ skipped, records }: Reconciled): ProtoCmdReconcileFiles =>
  fill(new ProtoCmdReconcileFiles(), { entries: records, skipped });

/** The same for the files in which a version differs from the server, and no others. */
export async function reconcileVersion(
  input: Input & { target: string | undefined },
): Promise<ProtoCmdReconcileVersion> {
  const { state, ...work } = await openInLine(input);
  const version = findVersion(state, input.target);
  const { records, opened, change } = openDifferent(work, versionPaths(work, state, version.tree), input.changelist);
  if (opened.length) noteExchange(work.server, work.client.name, version.hash, change, 'pending');
  const pathsOf = (...actions: string[]): string[] =>
    opened.filter(({ action }) => actions.includes(action)).map(({ path }) => work.view.toLocal(path)!);
  const renames = opened
    .filter(({ action }) => action === 'move/add')
    .map(({ path, source }) =>
      fill(new ProtoRename(), { from: work.view.toLocal(source)!, to: work.view.toLocal(path)! }),
    );
  return fill(new ProtoCmdReconcileVersion(), {
    reconciled: records,
    detectedadd: pathsOf('add'),
    detecteddelete: pathsOf('delete'),
    detectededit: pathsOf('edit'),
    detectedrename: renames,
  });
}

/** Files of this server have no attributes of their own, so there are none to bring in line. */
export function reconcileAttributes(input: Given): ProtoCmdReconcileAttributes {
  const { store } = openWork(input);
  return fill(new ProtoCmdReconcileAttributes(), { version: readState(store).head.hash });
}

/** The tracked files that may differ from what the server has given. */
async function changedPaths(work: Work, state: State): Promise<string[]> {
  const changed = await scan(work.store, state, { untouched: false, everything: false });
  const own = changed.filter((each) => !each.isFolder && !(each.state & (Bit.ignored | Bit.excluded)));
  // Open files too: one may have been added and deleted without ever being in a version.
  const open = [...openFiles(work.server, work.client.name).keys()].flatMap((path) => work.view.toLocal(path) ?? []);
  return [
    ...own.map(({ path }) => work.fromStore(path)),
    ...open,
    ...versionPaths(work, state, topFolders(state).stage),
  ];
}

/** Where the files of a version differ from what the server has given. */
const versionPaths = (work: Work, state: State, tree: string): string[] =>
  Array.from(differences(new TreeReader(work.store.folder), state.given ?? '', tree), ({ path }) =>
    work.fromStore(path),
  );

/** All untracked files at some places: no version tells whether they have changed. */
async function untrackedPaths(work: Work, state: State, places: readonly string[]): Promise<string[]> {
  const rules = new Rules(state.tracked, readIgnoreFile(work.store.root));
  if (rules.tracksAll) return [];
  const all = await scan(work.store, state, { untouched: false, everything: true });
  const found = all
    .filter((each) => !each.isFolder && each.state & Bit.excluded)
    .map(({ path }) => work.fromStore(path));
  for (const place of places)
    for (const local of hadBelow(work.server, work.client.name, place).keys())
      if (!rules.covers(work.inStore(local))) found.push(local);
  return found;
}

export interface Reconciled extends Pick<Opener, 'opened'> {
  records: ReturnType<Opener['records']>;
  skipped: Opener['skipped']['list'];
  /** The changelist that holds them. */
  change: number;
}

/**
 * Opens those files of a list that differ from the revision that was synced, unless they are open already. `others` are
 * candidates for the other half of a move.
 */
export function openDifferent(
  work: Work,
  locals: readonly string[],
  changelist: string | undefined,
  others: readonly string[] = [],
): Reconciled {
  const { server, client, view, paths } = work;
  finishClosing(work);
  const added: { local: string; stats: Stats; hash: string }[] = [];
  const deleted: { local: string; had: Had }[] = [];
  const edited: typeof deleted = [];
  const missing: { open: OpenFile; had: Had | undefined }[] = [];
  const unusable: string[] = [];
  const fileAt = fileFinder(work);
  for (const local of [...new Set(locals)].sort()) {
    const path = isSafePath(local) && isText(local) ? view.toDepot(local) : undefined;
    if (path === undefined) {
      if (!hasUsableName(local)) unusable.push(local);
      continue;
    }
    const [stats, had] = [fileAt(local), findHad(server, client.name, local)];
    const open = findOpen(server, client.name, path);
    if (open) {
      if (!stats && !open.action.endsWith('delete')) missing.push({ open, had });
      continue;
    }
    if (!stats && had) deleted.push({ local, had });
    if (!stats) continue;
    if (!had && isFirstIgnoreFile(work.store.root, work.inStore(local))) continue;
    const hash = contentAt(paths.absolute(local));
    if (!had) {
      // A file with the same content as on the server isn't new, only not synced yet.
      const head = findRevision(server, path);
      if (!head || isDeleted(head) || head.hash !== hash) added.push({ local, stats, hash });
    } else if ((hash !== had.hash || runsOtherwise(stats, had)) && !isNewer(work, had, hash))
      edited.push({ local, had });
  }
  const halves = { gone: new Set(added.map(({ hash }) => hash)), sizes: new Set(deleted.map(({ had }) => had.size)) };
  for (const local of others) {
    const [stats, had] = [fileAt(local), findHad(server, client.name, local)];
    if (!stats && had && halves.gone.has(had.hash)) deleted.push({ local, had });
    if (!stats?.size || had || !halves.sizes.has(stats.size)) continue;
    const hash = contentAt(paths.absolute(local));
    if (deleted.some((each) => each.had.hash === hash)) added.push({ local, stats, hash });
  }
  const opener = withLock(server.db, () => {
    const made = new Opener(work, ownPending(work, changelist));
    const open = ({ local, had }: (typeof deleted)[number], action: 'edit' | 'delete' | 'move/delete'): boolean =>
      made.openKnown({ path: view.toDepot(local)! }, had, action, paths.relative(local));
    const gone = Map.groupBy(deleted, ({ had }) => had.hash);
    for (const each of edited) if (open(each, 'edit')) allowWriting(work, each.local);
    for (const { local, stats, hash } of added) {
      // A new file with the content of a missing one counts as moved.
      const from = stats.size ? gone.get(hash)?.pop() : undefined;
      const source = from && open(from, 'move/delete') ? view.toDepot(from.local)! : '';
      if (made.openNew(local, stats, paths.relative(local), source)) allowWriting(work, local);
    }
    for (const each of [...gone.values()].flat()) open(each, 'delete');
    for (const each of missing) made.giveUp(each.open, each.had);
    for (const local of unusable) made.skipped.add(paths.relative(local), 'unusableName');
    return made;
  });
  const { opened, skipped } = opener;
  return { opened, records: opener.records(), skipped: skipped.list, change: ownPending(work, changelist) };
}

/** Whether the server can hold a file of this name. Our own files pass too: they need no warning. */
const hasUsableName = (local: string): boolean =>
  isText(local) && (isSafePath(local) || /(?:^|\/)\.(?:orvik|xqconfig)(?:\/|$)/i.test(local));

/** Whether the content is a newer revision: a sync that was killed may have left such files without recording them. */
const isNewer = ({ server }: Work, { path, rev }: Had, hash: string): boolean =>
  revisionsAt(server, [path]).some((each) => each.rev > rev && each.hash === hash);

/** Whether the executable bit has changed. Windows has none. */
const runsOtherwise = (stats: Stats, { type }: Had): boolean =>
  process.platform !== 'win32' && stats.isFile() && Boolean(stats.mode & 0o100) !== isExecutable(type);
