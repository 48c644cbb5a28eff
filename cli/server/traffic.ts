import type { Server } from './db.ts';
import { decodeName } from './depots.ts';
import { waitingIn, type Pair } from './interchange.ts';
import { revisionsAt } from './revisions.ts';
import type { Stream } from './streams.ts';
import { viewOfStream } from './view.ts';

/** One file that differs between two streams, under its path in both. */
export interface Traffic extends Pair {
  from: string;
  to: string;
}

/** The files of a stream that another one has in another way, or not at all. Those that only the other one has are none. */
export function* trafficBetween(server: Server, giving: Stream, taking: Stream): Generator<Traffic> {
  const { db } = server;
  const [source, target] = [`${giving.path}/`, `${taking.path}/`];
  const [here, there] = [viewOfStream(server, giving), viewOfStream(server, taking)];
  const differing = db.prepare(
    `WITH head AS (SELECT substr(path, length(?1) + 1) AS name, max(rev), type, hash FROM revision
       WHERE path >= ?1 AND path < ?2 GROUP BY path)
       SELECT name FROM head WHERE iif(hash = '', '', type || hash) <> coalesce(
         (SELECT iif(hash = '', '', type || hash) FROM revision WHERE path = ?3 || name ORDER BY rev DESC LIMIT 1), '')`,
  );
  const integrated = db.prepare(
    `SELECT path = ?1 AS back, last, rev, pure FROM integrated
       WHERE (path = ?1 AND source = ?2) OR (path = ?2 AND source = ?1) ORDER BY "change"`,
  );
  for (const row of differing.all(source, `${giving.path}0`, target)) {
    const name = row['name'] as string;
    const [from, to] = [source + name, target + name];
    const local = decodeName(name);
    // What a stream imports or leaves out doesn't travel.
    if (here.toDepot(local) !== from || there.toDepot(local) !== to) continue;
    const integrations = integrated.all(from, to) as { back: number; last: number; rev: number; pure: number }[];
    yield {
      from,
      to,
      giving: revisionsAt(server, from),
      taking: revisionsAt(server, to),
      integrations: integrations.map(({ back, last, rev, pure }) => ({
        forth: !back,
        from: last,
        to: rev,
        pure: !!pure,
      })),
    };
  }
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
