import { ProtoCmdCopyExperiment } from '../../desktop/ui/schema/index.ts';
import { withLock } from '../database.ts';
import { Failure } from '../failure.ts';
import { fill } from '../fill.ts';
import { addChangelist } from '../server/changelists.ts';
import type { Given } from '../settings.ts';
import { findExperiment } from '../store/experiments.ts';
import { topFolders } from '../store/scan.ts';
import { stageChanges } from '../store/staging.ts';
import { change, mainId, type Experiment, type State, type Store } from '../store/state.ts';
import { headIn } from '../store/timeline.ts';
import { differences, TreeReader, type Difference } from '../store/tree.ts';
import { addVersion } from '../store/versions.ts';
import { openDifferent } from './reconcile.ts';
import { openWork } from './work.ts';

/** Opens the files in which an experiment differs from Main, in a changelist that may have to be made for them. */
export async function copyToChangelist(
  input: Given & { name: string; changelist: string },
): Promise<ProtoCmdCopyExperiment> {
  const work = openWork(input);
  const { store, server, client, view } = work;
  const { experiment, changed } = await change(store, (state) => saveChanges(store, state, input.name));
  const paths = changed.map(({ path }) => work.fromStore(path));
  const changelist = input.changelist || `${addChangelist(work, descriptionOf(experiment))}`;
  const { opened, records, skipped, change: number } = openDifferent(work, paths, changelist);
  // What somebody has checked out for the experiment goes along.
  const move = server.db.prepare('UPDATE opened SET "change" = ? WHERE client = ? AND path = ?');
  const count = withLock(server.db, () =>
    paths.reduce((sum, local) => sum + Number(move.run(number, client.name, view.toDepot(local) ?? '').changes), 0),
  );
  if (!count && !opened.length && !input.changelist) {
    server.db.prepare('DELETE FROM change WHERE number = ?').run(number);
    throw new Failure('nothingToOpen', `"${experiment.label}" holds nothing that the server doesn't have.`);
  }
  const recordsOf = (...actions: string[]) => records.filter((each) => actions.includes(each.getAction()));
  return fill(new ProtoCmdCopyExperiment(), {
    changelist,
    openedforadd: recordsOf('add', 'move/add'),
    openedfordelete: recordsOf('delete', 'move/delete'),
    openedforedit: recordsOf('edit'),
    skipped,
  });
}

/** Makes a version of what is not saved yet in the checked-out experiment, and finds where it differs from Main. */
export async function saveChanges(
  store: Store,
  state: State,
  name: string,
): Promise<{ experiment: Experiment; changed: Difference[] }> {
  const experiment = findExperiment(state, name);
  if (experiment.id !== state.active) throw new Failure('refused', `Switch to "${experiment.label}" first.`);
  await stageChanges(store, state, () => true);
  if (state.stage !== null) addVersion(store, state, topFolders(state).stage, 'Saved for a changelist');
  const main = state.experiments.find(({ id }) => id === mainId)!;
  const treeOf = (each: Experiment): string => state.versions.get(headIn(state, each).hash)?.tree ?? '';
  return { experiment, changed: [...differences(new TreeReader(store.folder), treeOf(main), treeOf(experiment))] };
}

export const descriptionOf = ({ label, description }: Experiment): string =>
  [label, description.trim()].filter(Boolean).join('\n\n');
