import type { Server } from './db.ts';

/** A review of a changelist, by others who look at it. */
export interface Review {
  id: number;
  state: string;
}

const states = ['needsReview', 'needsRevision', 'approved', 'approved:commit', 'rejected', 'archived'] as const;

export function findReview({ db }: Server, change: number): Review | undefined {
  return db.prepare('SELECT id, state FROM review WHERE "change" = ?').get(change) as Review | undefined;
}

/** Sets the state of a changelist's review, which begins with this if there is none. */
export function putReview({ db }: Server, change: number, state: string = states[0]): void {
  const known = states.find((each) => each.toLowerCase() === state.toLowerCase());
  const insert = db.prepare(
    'INSERT INTO review ("change", state) VALUES (?, ?) ON CONFLICT DO UPDATE SET state = excluded.state',
  );
  insert.run(change, known ?? state);
}
