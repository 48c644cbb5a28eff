import { prepared } from '../database.ts';
import type { Had } from '../server/have.ts';
import type { SyncStep } from '../server/sync-plan.ts';
import { topFolders } from '../store/scan.ts';
import type { State } from '../store/state.ts';
import { differences, TreeReader } from '../store/tree.ts';
import { readNotes, type Notes } from './notes.ts';
import type { Work } from './work.ts';

// A workspace has one revision of each file from the server, but its versions may hold older work: somebody goes back to
// one, or over to an experiment, and finds files that others have changed on the server since. Submitted as they are,
// they would undo that without a word. So it is known what they were made of, and a submit asks.

/** Notes for the contents of versions that a sync has passed by which revisions they were made of. */
export function noteOrigins(
  { store, inStore }: Work,
  state: State,
  steps: readonly SyncStep[],
  known: NonNullable<Notes['origins']>,
): NonNullable<Notes['origins']> {
  const current = state.versions.get(state.head.hash);
  if (!current) return known;
  const reader = new TreeReader(store.folder);
  const passed = new Map(steps.flatMap((step) => (step.had ? [[inStore(step.local), step]] : [])));
  if (!passed.size) return known;
  const origins = { ...known };
  for (const { tree } of state.versions)
    for (const { path, to } of differences(reader, current.tree, tree)) {
      const step = passed.get(path);
      if (!step?.had || !to || to.hash === step.had.hash || to.hash === step.to?.hash) continue;
      origins[path] = { [to.hash]: step.had.rev, ...origins[path] };
    }
  return origins;
}

/** Finds the revisions that changed files were made of, which may be older than those that the workspace has. */
export function originFinder(work: Work, state: State): (local: string, had: Had, hash: string) => number {
  const { server, client, store, inStore } = work;
  const { origins = {} } = readNotes(store);
  const reader = new TreeReader(store.folder);
  const { stage } = topFolders(state);
  // Of one's own revisions nobody has to be reminded.
  const older = prepared(
    server.db,
    `SELECT max(rev) AS rev FROM revision AS old WHERE path = ?1 AND hash = ?2 AND rev < ?3 AND EXISTS
       (SELECT 1 FROM revision AS new JOIN change ON number = new."change"
         WHERE new.path = ?1 AND new.rev > old.rev AND new.rev <= ?3 AND client <> ?4)`,
  );
  return (local, { path, rev, hash: own }, hash) => {
    const place = inStore(local);
    for (const content of [hash, reader.find(stage, place)?.hash]) {
      if (content === undefined || content === own) continue;
      const found = origins[place]?.[content] ?? older.get(path, content, rev, client.name)?.['rev'];
      if (found) return found as number;
    }
    return rev;
  };
}
