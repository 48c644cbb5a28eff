import { openSite } from '../server/site.ts';
import type { Given } from '../settings.ts';
import { readState, type State } from '../store/state/state.ts';
import { isUnfinished } from '../store/working/unfinished.ts';
import { findStore, workOf, type Work } from './work.ts';

// Checks whether the version store and the server agree, without loading standing.ts, which makes them agree.

/** What the server notes of the version store that last agreed with it. Another folder of the client may have its own. */
export const standOf = ({ scope }: Work, { head, given }: State): string => `${head.hash} ${given} ${scope}`;

/** The stand on the server as long as its list is newer than the store, which had this stand before. */
export const aheadOf = (stand: string): string => (stand.startsWith('ahead ') ? stand : `ahead ${stand}`);

/** Also reads anew how far the client workspace is synced: another process may have changed both since it was opened. */
export function standIn({ server, client }: Work): string {
  const query = server.db.prepare('SELECT stand, latest, complete FROM client WHERE name = ?');
  const { stand, latest, complete } = query.get(client.name) as { stand: string; latest: number; complete: number };
  Object.assign(client, { latest, complete });
  return stand;
}

export function putStand({ server, client }: Work, stand: string): void {
  server.db.prepare('UPDATE client SET stand = ? WHERE name = ?').run(stand, client.name);
}

/**
 * For commands that go by the server's list alone: updates it if a restore or a switch has changed the files since.
 * Nobody waits for a running sync or restore, which do so themselves.
 */
export async function tellServer(input: Given): Promise<void> {
  const store = findStore(input.workdir);
  if (!store) return;
  const work = workOf(openSite(input), store);
  const stand = standIn(work);
  const now = standOf(work, readState(store));
  if (stand === now || stand === aheadOf(now) || isUnfinished(store.folder)) return;
  await (await import('./standing.ts')).openInLine(input);
}
