import { ProtoCmdUnshelveChangelist } from '../../desktop/ui/schema/index.ts';
import { Failure } from '../failure.ts';
import { fill } from '../fill.ts';
import { findChangelist, nameOf, numberOf, ownPending } from '../server/changelists.ts';
import { ContentWriter } from '../server/contents.ts';
import { fileRecord } from '../server/replies/changelists.ts';
import { isWaiting, resolvesOf, type Resolve } from '../server/resolves.ts';
import { findRevision } from '../server/revisions.ts';
import { keeperOf, shelvedFiles, type ShelvedFile } from '../server/shelves.ts';
import type { Site } from '../server/site.ts';
import { findStream, listStreams } from '../server/streams.ts';
import type { Given } from '../settings.ts';
import { withLock as withStoreLock } from '../store/lock.ts';
import { markMoment } from '../store/working-copy.ts';
import { readNotes } from './notes.ts';
import { carryOut, lookAt, takeIn, tryOut, type Incoming, type Place, type Taken } from './taking.ts';
import { openWork, type Work } from './work.ts';

export interface Chosen extends Given {
  changelist: string;
  stream: string | undefined;
  'no-auto-stream': boolean;
  preview: boolean;
  files: string[];
}

/** A shelved file, with the place that it has here: its own, or that of the same file in another stream. */
export interface Arrival {
  file: ShelvedFile;
  path: string;
  local: string;
}

/**
 * The files of a shelf that have a place in this client workspace. Those of another stream have one when that stream is
 * named, or found out without being forbidden.
 */
export function arrivals({ server, client, view }: Site, input: Chosen): Arrival[] {
  const change = numberOf(input.changelist);
  if (change) findChangelist(server, change);
  const shelved = shelvedFiles(server, change);
  if (!shelved.length) throw new Failure('refused', `Changelist ${nameOf(change)} has no shelved files.`);
  const streams = input.stream
    ? [findStream(server, input.stream)]
    : input['no-auto-stream']
      ? []
      : listStreams(server);
  const wanted = new Set(input.files);
  return shelved.flatMap((file): Arrival[] => {
    if (wanted.size && !wanted.has(file.path)) return [];
    const own = view.toLocal(file.path);
    if (own !== undefined) return [{ file, path: file.path, local: own }];
    const from = streams.find(({ path }) => file.path.startsWith(`${path}/`));
    const path = from && client.stream + file.path.slice(from.path.length);
    const local = path && view.toLocal(path);
    return local ? [{ file, path, local }] : [];
  });
}

/** Opens what somebody has shelved. What is open here already, or changed, stays as it is and has to take the shelf in. */
export async function unshelve(input: Chosen & { into: string | undefined }): Promise<ProtoCmdUnshelveChangelist> {
  const work = openWork(input);
  const found = arrivals(work, input);
  const into = ownPending(work, input.into);
  const taken = await withStoreLock(work.store.folder, async () => {
    const since = await markMoment(work.store.folder);
    const contents = new ContentWriter(work.server);
    const kept = resolvesOf(work.server, keeperOf(numberOf(input.changelist)));
    const integrated = Map.groupBy(
      kept.map((each): Resolve => ({ ...each, client: work.client.name })),
      ({ path }) => path,
    );
    const files = found.flatMap((arrival) => open(work, contents, arrival, into, integrated) ?? []);
    if (input.preview) tryOut(work, files);
    else {
      contents.settle();
      await carryOut(work, withoutHalves(files), since);
    }
    return new Set(files.map(({ place }) => place.path));
  });
  const files = found.filter(({ path }) => taken.has(path)).map(({ file, path }) => fileRecord({ ...file, path }));
  return fill(new ProtoCmdUnshelveChangelist(), { changelist: nameOf(into), files });
}

function open(
  work: Work,
  contents: ContentWriter,
  { file, path, local }: Arrival,
  change: number,
  integrated: ReadonlyMap<string, Resolve[]>,
): Taken | undefined {
  const { server, client } = work;
  const found = lookAt(work, path, local);
  const isGivenUp = !found.open && readNotes(work.store).givenUp?.[local] === found.mine;
  // Whoever names a changelist looks for all of them there.
  const opened = found.open && { ...found.open, change: change || found.open.change };
  const place: Place = { ...found, open: opened, isWork: found.isWork && !isGivenUp };
  const theirs = file.hash ? file : undefined;
  // What another stream never had is new there, not deleted.
  const isKnown = path === file.path || findRevision(server, path) !== undefined;
  const base = file.rev && isKnown ? (findRevision(server, file.path, file.rev)?.hash ?? '') : '';
  const incoming: Incoming = { source: file.path, first: 0, last: 0, shelf: file.change, base, theirs };
  if (place.isWork && place.mine !== file.hash) return keep(work, place, incoming, change);
  if (path !== file.path) {
    const taken = takeIn(work, contents, place, incoming, change);
    // Nothing is left to say of what a shelf has brought.
    return taken && { ...taken, resolves: taken.resolves.filter(isWaiting) };
  }
  const { action, type, rev, source } = file;
  return {
    place,
    open: place.open ?? { client: client.name, path, change, action, type, rev, locked: false, source },
    ...(place.mine !== file.hash && { write: { content: theirs } }),
    resolves: integrated.get(path) ?? [],
    // Without it here, a revert would have nothing to bring back.
    ...(!place.had && rev && { had: rev }),
  };
}

/** Has a file that somebody works on take in what is shelved of it, and leaves it as it is. */
function keep({ client }: Work, place: Place, incoming: Incoming, change: number): Taken {
  const { theirs, ...from } = incoming;
  const { path, open: opened, had } = place;
  const known = had?.path === path ? had : undefined;
  const type = known?.type ?? theirs?.type ?? 'binary';
  return {
    place,
    open: opened ?? {
      client: client.name,
      path,
      change,
      action: known ? (place.mine ? 'edit' : 'delete') : 'add',
      type,
      rev: known?.rev ?? 0,
      locked: false,
      source: '',
    },
    resolves: [
      {
        ...from,
        client: client.name,
        path,
        theirs: theirs?.hash ?? '',
        type: theirs?.type ?? type,
        how: '',
        settled: null,
      },
    ],
  };
}

/** A move of which only one half arrives is an ordinary file. */
function withoutHalves(taken: readonly Taken[]): Taken[] {
  const arriving = new Map(taken.map((each) => [each.open.path, each.open]));
  const sources = new Set(taken.map(({ open: { source } }) => source));
  return taken.map((each) => {
    const { open: opened } = each;
    if (opened.action === 'move/add' && arriving.get(opened.source)?.action !== 'move/delete')
      return { ...each, open: { ...opened, action: 'add', source: '' } };
    if (opened.action === 'move/delete' && !sources.has(opened.path))
      return { ...each, open: { ...opened, action: 'delete' } };
    return each;
  });
}
