import type { Server } from './db.ts';
import { decodeName } from './depots.ts';
import { waitingIn, type Pair } from './interchange.ts';
import { revisionsByPath } from './revisions.ts';
import type { Stream } from './streams.ts';
import { viewOfStream } from './view.ts';

/** One file that differs between two streams, under its path in both. */
export interface Traffic extends Pair {
  from: string;
  to: string;
}

/**
 * The files of one stream that differ in the other or are missing there. Files that only the other one has don't count.
 */
export function* trafficBetween(server: Server, giving: Stream, taking: Stream): Generator<Traffic> {
  const [source, target] = [`${giving.path}/`, `${taking.path}/`];
  const [here, there] = [viewOfStream(server, giving), viewOfStream(server, taking)];
  const differing = server.db.prepare(
    `WITH head AS (SELECT substr(path, length(?1) + 1) AS name, max(rev), type, hash FROM revision
       WHERE path >= ?1 AND path < ?2 GROUP BY path)
       SELECT name FROM head WHERE iif(hash = '', '', type || hash) <> coalesce(
         (SELECT iif(hash = '', '', type || hash) FROM revision WHERE path = ?3 || name ORDER BY rev DESC LIMIT 1), '')`,
  );
  const names = differing.all(source, `${giving.path}0`, target).map((row) => row['name'] as string);
  // Small batches first, for callers that stop at the first result.
  for (let at = 0, count = 16; at < names.length; at += count, count = Math.min(count * 2, 4096)) {
    const pairs = names
      .slice(at, at + count)
      .map((name) => ({ local: decodeName(name), from: source + name, to: target + name }))
      // What a stream imports or leaves out doesn't travel.
      .filter(({ local, from, to }) => here.toDepot(local) === from && there.toDepot(local) === to);
    const paths = pairs.flatMap(({ from, to }) => [from, to]);
    const revisions = revisionsByPath(server, paths);
    const integrations = Map.groupBy(integrationsAt(server, paths), ({ path, source: other }) => `${path} ${other}`);
    for (const { from, to } of pairs) {
      const forth = integrations.get(`${to} ${from}`) ?? [];
      const back = integrations.get(`${from} ${to}`) ?? [];
      yield {
        from,
        to,
        giving: revisions.get(from) ?? [],
        taking: revisions.get(to) ?? [],
        integrations: [...forth, ...back]
          .sort((one, other) => one.change - other.change)
          .map(({ path, last, rev, pure }) => ({ forth: path === to, from: last, to: rev, pure: !!pure })),
      };
    }
  }
}

interface Row {
  path: string;
  source: string;
  last: number;
  rev: number;
  change: number;
  pure: number;
}

function integrationsAt({ db }: Server, paths: readonly string[]): Row[] {
  const query = db.prepare(
    `SELECT path, source, last, rev, "change", pure FROM integrated
       WHERE path IN (SELECT value FROM json_each(?)) ORDER BY "change"`,
  );
  return query.all(JSON.stringify(paths)) as unknown as Row[];
}

/** The changelists with which something has changed in a stream that another one has yet to see, the newest first. */
export function waitingChanges(server: Server, giving: Stream, taking: Stream): number[] {
  const found = new Set<number>();
  for (const file of trafficBetween(server, giving, taking))
    for (const { change } of waitingIn(file)) found.add(change);
  return [...found].sort((a, b) => b - a);
}

export function hasWaiting(server: Server, giving: Stream, taking: Stream): boolean {
  for (const file of trafficBetween(server, giving, taking)) if (waitingIn(file).length) return true;
  return false;
}
