import {
  ProtoCmdGenericAction,
  ProtoCmdListConflictsLocal,
  ProtoCmdRepoConflict,
  ProtoCmdVersionConflict,
  ProtoCmdVersionItemConflict,
  ProtoConflictData,
} from '../../desktop/ui/schema/index.ts';
import { Failure } from '../failure.ts';
import { fill } from '../fill.ts';
import { fileOnDisk } from '../server/opening.ts';
import type { SyncPlan, SyncStep } from '../server/sync-plan.ts';
import { withLock } from '../store/lock.ts';
import { openStore, pathIn, type State } from '../store/state.ts';
import { runsAlike } from '../store/tree.ts';
import { readNotes, writeNotes, type ConflictSet, type LocalConflict } from './notes.ts';
import { contentAt, itemOf, type Work } from './work.ts';

/** What the wire schema calls a conflict with a sync. */
const syncType = 1;

/** The steps of a sync by what they do to the files on disk. */
export interface Sorted {
  changed: SyncStep[];
  /** The file is already as it shall be. */
  same: SyncStep[];
  /** Somebody has chosen to keep a file as it is. */
  kept: SyncStep[];
}

/**
 * Looks at the files that a sync would change. One that holds neither what the workspace had nor what it shall have is
 * somebody's work: without a choice for each of these the sync ends here.
 */
export function sortSteps(work: Work, state: State, plan: SyncPlan, force: boolean): Sorted {
  const sorted: Sorted = { changed: [], same: [], kept: [] };
  const notes = readNotes(work.store);
  const choices = new Map(notes.conflicts?.flatMap(({ files }) => Object.entries(files)));
  const open: Record<string, LocalConflict> = {};
  let isOpen = false;
  for (const step of plan.steps) {
    const { local, had, to } = step;
    const stats = fileOnDisk(work, local);
    const mine = stats ? contentAt(work.paths.absolute(local)) : '';
    const theirs = to?.hash ?? '';
    if (mine === theirs && (!to || runsAlike(stats!, itemOf(to)))) sorted.same.push(step);
    else if (force || !mine || mine === had?.hash || mine === theirs) sorted.changed.push(step);
    else {
      const path = work.inStore(local);
      const choice = choices.get(path);
      const keep = choice?.mine === mine && choice.theirs === theirs ? choice.keep : undefined;
      open[path] = keep ? { mine, theirs, keep } : { mine, theirs };
      if (!keep) isOpen = true;
      else sorted[keep === 'm' ? 'kept' : 'changed'].push(step);
    }
  }
  if (!isOpen) return sorted;
  const set: ConflictSet = { myVersion: state.head.hash || 'HEAD', theirVersion: `${plan.change}`, files: open };
  writeNotes(work.store, { ...notes, conflicts: [set] });
  const data = { type: syncType, myVersion: set.myVersion, theirVersion: set.theirVersion };
  throw new Failure('syncNeedsLocalResolve', 'Files were changed here that the sync would overwrite.', { data });
}

export function listLocalConflicts({ workdir }: { workdir: string }): ProtoCmdListConflictsLocal {
  const sets = readNotes(openStore(workdir)).conflicts ?? [];
  const conflicts = sets.map(({ myVersion, theirVersion, files }) => {
    const step = fill(new ProtoCmdVersionConflict(), { version: myVersion });
    for (const [path, { keep }] of Object.entries(files))
      step
        .getConflictsMap()
        .set(path, fill(new ProtoCmdVersionItemConflict(), { isresolved: !!keep, keep: keep ?? '' }));
    const data = fill(new ProtoConflictData(), { type: syncType, myversion: myVersion, theirversion: theirVersion });
    return fill(new ProtoCmdRepoConflict(), { conflicts: [step], data });
  });
  return fill(new ProtoCmdListConflictsLocal(), { conflicts });
}

interface Choice {
  workdir: string;
  kind: string;
  /** The two versions that name the set. */
  version: string;
  changelist: string;
  /** The version of the step. */
  hash: string;
  files: string[];
  mine: boolean;
  theirs: boolean;
}

/** Remembers which side to keep of some files. The next sync to the same changelist goes by it. */
export function resolveLocal(input: Choice): Promise<ProtoCmdGenericAction> {
  if (input.mine === input.theirs) throw new Failure('invalidArguments', 'Say which side to keep: --mine or --theirs.');
  const store = openStore(input.workdir);
  if (!['sync', 'rebase'].includes(input.kind))
    throw new Failure('conflictKindWrong', `There are no conflicts of the kind "${input.kind}", only sync and rebase.`);
  return withLock(store.folder, () => {
    const notes = readNotes(store);
    const set = notes.conflicts?.find(
      ({ myVersion, theirVersion }) =>
        input.kind === 'sync' && myVersion === input.version && theirVersion === input.changelist,
    );
    if (!set) throw new Failure('conflictUnknown', 'There is no such conflict, or it has been settled already.');
    if (input.hash !== set.myVersion)
      throw new Failure('conflictNotInVersion', `The version "${input.hash}" has no conflicts.`);
    for (const file of input.files) {
      const conflict = set.files[pathIn(store, file)];
      if (!conflict) throw new Failure('conflictNotInFile', `"${file}" has no conflict.`);
      conflict.keep = input.mine ? 'm' : 't';
    }
    writeNotes(store, notes);
    return fill(new ProtoCmdGenericAction(), { message: `Chose a side for ${input.files.length} files.` });
  });
}
