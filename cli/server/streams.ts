import { Failure } from '../failure.ts';
import type { Server } from './db.ts';
import { decodeName, type Depot } from './depots.ts';

export const streamTypes = ['mainline', 'development', 'sparsedev', 'release', 'sparserel', 'virtual', 'task'] as const;
export type StreamType = (typeof streamTypes)[number];

export interface Stream {
  path: string;
  name: string;
  type: StreamType;
  /** A stream's path, or "none". */
  parent: string;
  firmerThanParent: boolean;
  desc: string;
  owner: string;
  updated: number;
  /** What it shows, a line each, as in "share ..." or "import lib/... //depot/lib/..."; later lines go first. */
  paths: string[];
}

const columns = 'path, name, type, parent, firmer AS firmerThanParent, desc, owner, updated, paths';
const fromRow = (row: object): Stream => {
  const { firmerThanParent, paths } = row as { firmerThanParent: number; paths: string };
  return { ...(row as Stream), firmerThanParent: !!firmerThanParent, paths: paths.split('\n') };
};

export interface StreamFilter {
  depot?: string;
  parent?: string;
}

export function listStreams(server: Server, { depot = '', parent = '' }: StreamFilter = {}): Stream[] {
  const query = server.db.prepare(
    `SELECT ${columns} FROM stream WHERE (?1 = '' OR depot IN (?1, ?2)) AND ?3 IN ('', parent) ORDER BY path`,
  );
  // The name may be plain, or spelled as in a stream's path.
  return query.all(depot, decodeName(depot), parent).map(fromRow);
}

/** At most `limit` streams of a list: the nearest to `start` in the tree of parents and children. */
export function nearestStreams(streams: readonly Stream[], start: string, limit: number): Stream[] {
  const children = Map.groupBy(streams, ({ parent }) => parent);
  const byPath = new Map(streams.map((stream) => [stream.path, stream]));
  const near = new Set([byPath.get(start)].filter((stream) => stream !== undefined));
  // Breadth-first: a Set also iterates what is added meanwhile.
  for (const { path, parent } of near)
    for (const next of [byPath.get(parent), ...(children.get(path) ?? [])]) if (next) near.add(next);
  const kept = new Set([...new Set([...near, ...streams])].slice(0, limit));
  return streams.filter((stream) => kept.has(stream));
}

export function findStream(server: Server, path: string): Stream {
  depotOf(path);
  const row = server.db.prepare(`SELECT ${columns} FROM stream WHERE path = ?`).get(path);
  if (!row) throw new Failure('streamUnknown', `There is no stream ${path} on this server.`);
  return fromRow(row);
}

/** Adds or changes a stream; one that is so already keeps its date. */
export function putStream(server: Server, stream: Omit<Stream, 'updated' | 'paths'>): void {
  const { path, name, type, parent, firmerThanParent, desc, owner } = stream;
  const depot = server.db.prepare('SELECT name, type FROM depot WHERE name = ?').get(depotOf(path)) as
    | Depot
    | undefined;
  if (depot?.type !== 'stream') throw new Failure('refused', `${path}: there is no such depot, or it has no streams.`);
  if ((type === 'mainline') !== (parent === 'none'))
    throw new Failure('refused', `${path}: a mainline has no parent, and every other stream has one.`);
  for (let above = parent; above !== 'none'; above = findStream(server, above).parent)
    if (above === path) throw new Failure('refused', `${path} can't be its own ancestor.`);
  const insert = server.db.prepare(
    `INSERT INTO stream (path, depot, name, type, parent, firmer, desc, owner, updated) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET (name, type, parent, firmer, desc, updated) =
       (excluded.name, excluded.type, excluded.parent, excluded.firmer, excluded.desc, excluded.updated)
     WHERE (name, type, parent, firmer, desc) <> (excluded.name, excluded.type, excluded.parent, excluded.firmer, excluded.desc)`,
  );
  insert.run(path, depot.name, name, type, parent, firmerThanParent ? 1 : 0, desc, owner, Date.now());
}

/** The depot that a stream's path names. */
function depotOf(path: string): string {
  if (!path.startsWith('//'))
    throw new Failure('streamPathWrong', `"${path}" isn't a stream: stream paths begin with //.`);
  const [, depot] = /^\/\/([^/]+)\/[^/]+$/.exec(path) ?? [];
  if (!depot)
    throw new Failure('streamPathWrong', `"${path}" isn't a stream: stream paths have the form //depot/stream.`);
  return decodeName(depot);
}

export type Flow = 'merge' | 'copy' | '';

/** How changes travel between a stream and its parent: they are copied towards the firmer side and merged towards the softer one. */
export function flowsOf(stream: Stream): { toParent: Flow; fromParent: Flow } {
  if (stream.parent === 'none' || stream.type === 'virtual') return { toParent: '', fromParent: '' };
  return stream.firmerThanParent
    ? { toParent: 'merge', fromParent: 'copy' }
    : { toParent: 'copy', fromParent: 'merge' };
}
