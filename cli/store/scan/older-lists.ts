import type { State, Store } from '../state/model.ts';
import { statePath } from '../state/state-file.ts';
import { lineOf } from '../state/timeline.ts';
import { CurrentReader } from '../contents/tree.ts';
import { homeOf } from '../disk/cache-file.ts';
import { statsAt } from '../disk/files.ts';
import type { Lifted } from './lifted.ts';
import { linesOf, listIn } from './rules.ts';

/**
 * For a store that was last used by a program without notes: the patterns that the newest versions have got since their
 * line and the current one parted. The folder may stand on an older version, or on that of another experiment.
 */
export function liftedBefore(store: Store, state: State): Lifted[] {
  const { folder } = store;
  const { head, versions, references } = state;
  const reader = new CurrentReader(folder);
  const patternsOf = (hash: string | undefined): string[] =>
    linesOf(listIn(folder, reader, versions.get(hash ?? '')?.tree ?? ''));
  const line = new Set(Array.from(lineOf(versions, versions.get(head.hash)), ({ hash }) => hash));
  const [until, home] = [statsAt(statePath(store))!.mtimeMs, homeOf(folder)];
  const others = new Set(references.map(({ hash }) => hash).filter((hash) => !line.has(hash)));
  const notes = Array.from(others, (from): Lifted => {
    const parted = Array.from(lineOf(versions, versions.get(from)), ({ hash }) => hash).find((each) => line.has(each));
    const before = patternsOf(parted);
    return { patterns: patternsOf(from).filter((each) => !before.includes(each)), until, home, from };
  });
  // What a sync back to an older ignore file left ignored.
  const { ignored } = state as { ignored?: { until: number; patterns: string } };
  if (ignored) notes.push({ patterns: linesOf(ignored.patterns), until, home, from: ignored.until });
  return notes.filter(({ patterns }) => patterns.length);
}
