import type { Server } from './db.ts';

/** A file as it is kept with a pending changelist. */
export interface ShelvedFile {
  change: number;
  /** The depot path. */
  path: string;
  action: string;
  type: string;
  /** The revision that it is based on; 0 for a new file. */
  rev: number;
  /** The depot path that it was moved or branched from, or an empty text. */
  source: string;
  /** The content; empty when the file is to be deleted. */
  hash: string;
  size: number;
}

const columns = '"change", path, action, type, rev, source, hash, size';

export function shelvedFiles({ db }: Server, change: number): ShelvedFile[] {
  return db
    .prepare(`SELECT ${columns} FROM shelf WHERE "change" = ? ORDER BY path`)
    .all(change) as unknown as ShelvedFile[];
}
