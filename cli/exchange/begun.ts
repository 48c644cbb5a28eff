import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { readIfThere } from '../files.ts';
import { replaceFile } from '../store/disk/files.ts';
import type { Store } from '../store/state/state.ts';
import type { Moment } from '../store/working/swap.ts';
import { notesPath, readNotes, writeNotes } from './notes.ts';

/**
 * Which revisions the files of a workspace are about to become, or to hold work of. It is noted only while a sync or an
 * unshelve runs, and when one was killed.
 */
export interface Begun {
  /** Whatever was changed after this moment came with that run, or was made of what did. */
  since: Moment;
  /** The stream that the files come from. */
  stream?: string;
  /** The revision that each path of the store gets: 0 for a file that goes, nothing where an older program began. */
  files: [path: string, rev?: number][];
}

const begunPath = ({ folder }: Pick<Store, 'folder'>): string => join(folder, 'begun.json');

/** Older programs kept it among the other notes. */
export const isBegun = (store: Pick<Store, 'folder'>): boolean =>
  existsSync(begunPath(store)) || readIfThere(notesPath(store)).includes('"begun":["');

export const writeBegun = (store: Store, begun: Begun): void =>
  replaceFile(store.folder, begunPath(store), JSON.stringify(begun));

/** Reads it. Of a damaged one nothing is left: files that came may count as changes then. */
export function readBegun(store: Store): Begun {
  const older = readNotes(store).begun ?? [];
  try {
    const begun = JSON.parse(readIfThere(begunPath(store))) as Begun;
    if (Number.isFinite(begun.since.disk + begun.since.here) && begun.files.every(isRow)) return begun;
  } catch {
    // None, or damaged.
  }
  return { since: { disk: 0, here: 0 }, files: older.map((path) => [path]) };
}

const isRow = ([path, rev]: Begun['files'][number]): boolean => typeof path === 'string' && Number.isInteger(rev);

export function forgetBegun(store: Store): void {
  rmSync(begunPath(store), { force: true });
  const { begun, ...notes } = readNotes(store);
  if (begun) writeNotes(store, notes);
}
