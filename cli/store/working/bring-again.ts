import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import { diskPath } from '../../disk-names.ts';
import { objectPath } from '../contents/objects.ts';
import { suppliedPath } from '../contents/supply-job.ts';
import type { Edit } from '../contents/tree.ts';
import { statsAt } from '../disk/files.ts';
import type { Store } from '../state/model.ts';
import { isCutOff } from './cut-off.ts';
import { isChangedSince } from './swap.ts';
import { carryOut, markMoment, planOf } from './working-copy.ts';
import type { OldNote, Step } from './written.ts';

/** What runs have last made of a file. */
interface Last {
  step: Step;
  note: OldNote;
  /** The mtimes of the files that it has replaced, one after the other. */
  before: readonly number[];
}

/**
 * Brings the files again that a power cut has taken back after these runs had ended. What anybody has touched since stays
 * as it is. Returns false if a server that is out of reach now may have the rest later.
 */
export async function bringAgain(store: Store, notes: readonly OldNote[]): Promise<boolean> {
  const since = await markMoment(store.folder);
  const ends = new Map(notes.map(({ since: { disk }, end }) => [disk, end]));
  const taken = [...lastSteps(notes).values()].flatMap((last) => {
    const { note } = last;
    const fate = fateOf(store, last, ends.get(note.since.disk)!);
    // One that is still there keeps its mode: it may have been checked out since.
    return fate ? [{ step: last.step, supply: note.supply, access: fate === 'cut off' ? undefined : note.access }] : [];
  });
  let isWhole = true;
  for (const group of Map.groupBy(taken, ({ supply, access }) => `${access} ${supply}`).values()) {
    const { supply, access } = group[0]!;
    const edits = group.map(({ step: [path, item] }): Edit => [path, item ?? undefined]);
    const { lost } = await carryOut(store, { ...planOf(edits), since, supply, ...(access && { access }) });
    if (lost.length) isWhole = false;
  }
  return isWhole;
}

function lastSteps(notes: readonly OldNote[]): Map<string, Last> {
  const last = new Map<string, Last>();
  for (const note of notes)
    for (const step of note.steps) {
      const [path, , , before] = step;
      const earlier = last.get(path);
      last.set(path, { step, note, before: earlier ? [...earlier.before, earlier.step[2], before] : [before] });
    }
  return last;
}

/** How a power cut has taken a file back; nothing where it is as it was, or as somebody has left it. */
function fateOf(
  { root, folder }: Store,
  { step: [path, item, mtime], note, before }: Last,
  end: OldNote['end'],
): 'cut off' | 'older' | 'missing' | undefined {
  const place = diskPath(root, path);
  const stats = statsAt(place);
  if (!stats) return item && !isChangedSince(folderAround(root, path), end) ? 'missing' : undefined;
  if (item && stats.mtimeMs === mtime) {
    if (item.type !== 'F' || (stats.size >= item.size && stats.blocks * 512 >= item.size)) return undefined;
    const whole = wholeOf(folder, item.hash, note.supply);
    return !existsSync(whole) || isCutOff(folder, place, whole) ? 'cut off' : undefined;
  }
  return before.includes(stats.mtimeMs) && !isChangedSince(stats, note.since) ? 'older' : undefined;
}

function wholeOf(folder: string, hash: string, supply: string | undefined): string {
  const own = objectPath(folder, hash);
  return supply && !existsSync(own) ? suppliedPath(supply, hash) : own;
}

/** The stats of the nearest folder that is there. */
export function folderAround(root: string, path: string): ReturnType<typeof statsAt> {
  const folder = dirname(path);
  const stats = statsAt(diskPath(root, folder));
  return stats?.isDirectory() ? stats : folder === '.' ? undefined : folderAround(root, folder);
}
