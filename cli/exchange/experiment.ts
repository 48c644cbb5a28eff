import { ProtoCmdCopyExperiment } from '../../desktop/ui/schema/index.ts';
import { withLock } from '../database.ts';
import { Failure } from '../failure.ts';
import { fill } from '../fill.ts';
import { addChangelist } from '../server/changelists.ts';
import type { OpenFile } from '../server/opened.ts';
import type { Given } from '../settings.ts';
import { treesOf } from '../store/experiment-merge.ts';
import { findExperiment } from '../store/experiments.ts';
import { groundFor } from '../store/state/ground.ts';
import { topFolders } from '../store/scan/scan.ts';
import { stageChanges } from '../store/staging.ts';
import { change } from '../store/working/change.ts';
import { mainId, type Experiment, type State, type Store } from '../store/state/state.ts';
import { headIn, takenBy } from '../store/state/timeline.ts';
import { differences, sameContent, TreeReader, type Difference } from '../store/contents/tree.ts';
import { addVersion } from '../store/versions.ts';
import { contentOnDisk } from './server-contents.ts';
import { readNotes, writeNotes } from './notes.ts';
import { openDifferent } from './reconcile.ts';
import { comeInLine } from './standing.ts';
import { openWork, type Work } from './work.ts';

type CopyInput = Given & { name: string; changelist: string };

/** Opens the files in which an experiment differs from Main, in a changelist that may have to be made for them. */
export async function copyToChangelist(input: CopyInput): Promise<ProtoCmdCopyExperiment> {
  const work = openWork(input);
  // If opening fails, `change` keeps the version store as it was.
  return change(work.store, async (state) => {
    await comeInLine(work, state);
    return openChanges(work, state, input);
  });
}

async function openChanges(work: Work, state: State, input: CopyInput): Promise<ProtoCmdCopyExperiment> {
  const { store, server, client, view } = work;
  const { experiment, changed } = await saveChanges(store, state, input.name);
  const paths = changed.flatMap(({ path }) => work.fromStore(path) ?? []);
  const changelist = input.changelist || `${addChangelist(work, descriptionOf(experiment))}`;
  const { opened, records, skipped, change: number } = openDifferent(work, paths, changelist);
  // Move files that were checked out before into the changelist too.
  const move = server.db.prepare('UPDATE opened SET "change" = ? WHERE client = ? AND path = ?');
  const count = withLock(server.db, () =>
    paths.reduce((sum, local) => sum + Number(move.run(number, client.name, view.toDepot(local) ?? '').changes), 0),
  );
  if (!count && !opened.length && !input.changelist) {
    server.db.prepare('DELETE FROM change WHERE number = ?').run(number);
    const [first] = skipped;
    const reason = first
      ? `"${first.getPath()}" can't be opened here right now, and "${experiment.label}" has no other changes`
      : `"${experiment.label}" has no changes`;
    throw new Failure('nothingToOpen', `${reason} that aren't already on the server.`);
  }
  const notes = readNotes(store);
  const files = paths.flatMap((local) => view.toDepot(local) ?? []);
  writeNotes(store, { ...notes, sent: { ...notes.sent, [number]: { experiment: experiment.id, files } } });
  const recordsOf = (...actions: string[]) => records.filter((each) => actions.includes(each.getAction()));
  return fill(new ProtoCmdCopyExperiment(), {
    changelist,
    openedforadd: recordsOf('add', 'move/add'),
    openedfordelete: recordsOf('delete', 'move/delete'),
    openedforedit: recordsOf('edit'),
    skipped,
  });
}

/**
 * Refuses to submit or shelve a changelist made from an experiment while the folder shows other contents: those would
 * be sent instead.
 */
export function checkSent(work: Work, state: State, change: number, files: readonly OpenFile[]): void {
  const { store, view, inStore } = work;
  const sent = readNotes(store).sent?.[change];
  const experiment = state.experiments.find(({ id }) => id === sent?.experiment);
  if (!sent || !experiment || experiment.id === state.active) return;
  const tree = state.versions.get(headIn(state, experiment).hash)?.tree ?? '';
  // Main may have merged the experiment since.
  if (takenBy(state, state.versions.get(state.head.hash))[experiment.id] === tree) return;
  const reader = new TreeReader(store.folder);
  const changed = files.find(({ path }) => {
    const local = view.toLocal(path);
    if (!local || !sent.files.includes(path)) return false;
    return contentOnDisk(work, local) !== (reader.file(tree, inStore(local))?.hash ?? '');
  });
  if (changed)
    throw new Failure(
      'refused',
      `${changed.path} is in the state of another experiment. The changes in this changelist come from "${experiment.label}": switch to it first.`,
    );
}

/**
 * Saves unsaved changes of the checked-out experiment as a version, and compares it with Main. Leaves out what the server
 * has already, as after a sync that went into a version of the experiment.
 */
export async function saveChanges(
  store: Store,
  state: State,
  name: string,
): Promise<{ experiment: Experiment; changed: Difference[] }> {
  const experiment = findExperiment(state, name);
  if (experiment.id !== state.active) throw new Failure('refused', `Switch to "${experiment.label}" first.`);
  await stageChanges(store, state, () => true);
  if (state.stage !== null) {
    const { stage } = topFolders(state);
    addVersion(store, state, stage, 'Saved for a changelist', { ground: await groundFor(store, state, stage) });
  }
  const { base, theirs } = treesOf(state, experiment);
  if (experiment.id === mainId) return { experiment, changed: [] };
  const reader = new TreeReader(store.folder);
  const changed = [...differences(reader, base, theirs)];
  const { given = '' } = state;
  return { experiment, changed: changed.filter(({ path, to }) => !sameContent(to, reader.file(given, path))) };
}

export const descriptionOf = ({ label, description }: Experiment): string =>
  [label, description.trim()].filter(Boolean).join('\n\n');
