import type { Server } from './db.ts';

/** How a version of a workspace and a changelist came to belong together, with the numbers of the wire schema. */
export const exchangeKinds = { submit: 0, sync: 1, pending: 2 } as const;
export type ExchangeKind = keyof typeof exchangeKinds;

export interface Exchange {
  hash: string;
  change: number;
  kind: number;
}

export function exchangesOf({ db }: Server, client: string): Exchange[] {
  const query = db.prepare('SELECT hash, "change", kind FROM exchange WHERE client = ? ORDER BY "change"');
  return query.all(client) as unknown as Exchange[];
}

export function noteExchange({ db }: Server, client: string, hash: string, change: number, kind: ExchangeKind): void {
  const insert = db.prepare('INSERT OR REPLACE INTO exchange (client, hash, "change", kind) VALUES (?, ?, ?, ?)');
  insert.run(client, hash, change, exchangeKinds[kind]);
}

/** Whether a sync has made the version for that changelist, or for any. */
export function standsFor({ db }: Server, client: string, hash: string, change?: number): boolean {
  const query = db.prepare(
    'SELECT 1 FROM exchange WHERE client = ?1 AND hash = ?2 AND kind = 1 AND (?3 IS NULL OR "change" = ?3)',
  );
  return !!query.get(client, hash, change ?? null);
}
