import { prepared } from '../database.ts';
import type { Server } from './db.ts';

/** The revision of a file that a client workspace has on disk. */
export interface Had {
  /** Where it lies, relative to the root of the client workspace. */
  local: string;
  /** The depot path. */
  path: string;
  rev: number;
  type: string;
  hash: string;
  size: number;
  time: number;
}

const select = `SELECT local, have.path, have.rev, type, hash, size, time FROM have
  JOIN revision ON revision.path = have.path AND revision.rev = have.rev`;

export function findHad({ db }: Server, client: string, local: string): Had | undefined {
  return prepared(db, `${select} WHERE client = ? AND local = ?`).get(client, local) as Had | undefined;
}

export function hadAt({ db }: Server, client: string, locals: Iterable<string>): Had[] {
  const query = prepared(db, `${select} WHERE client = ? AND local = ?`);
  return [...locals].flatMap((local) => (query.get(client, local) as Had | undefined) ?? []);
}

/** All that a client workspace has at a path and below it, by local path. */
export function hadBelow(server: Server, client: string, local: string): Map<string, Had> {
  const below = local ? 'AND local >= ? AND local < ?' : '';
  const query = prepared(server.db, `${select} WHERE client = ? ${below}`);
  const rows = query.all(client, ...(local ? [`${local}/`, `${local}0`] : [])) as unknown as Had[];
  const own = local ? hadAt(server, client, [local]) : [];
  return new Map([...own, ...rows].map((had) => [had.local, had]));
}

/** Notes which revisions a client workspace has now; 0 stands for none. */
export function noteHad(
  { db }: Server,
  client: string,
  files: Iterable<{ local: string; path: string; rev: number }>,
): void {
  const put = prepared(db, 'INSERT OR REPLACE INTO have (client, local, path, rev) VALUES (?, ?, ?, ?)');
  const drop = prepared(db, 'DELETE FROM have WHERE client = ? AND local = ?');
  for (const { local, path, rev } of files) {
    if (rev) put.run(client, local, path, rev);
    else drop.run(client, local);
  }
}
