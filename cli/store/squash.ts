import { ProtoCmdSquashVersion, ProtoRemoveResult } from '../../desktop/ui/schema/index.ts';
import { Failure } from '../failure.ts';
import { fill } from '../fill.ts';
import { changeFiles } from './change-files.ts';
import { groundOf, standOn } from './ground.ts';
import { modeOf } from './restore.ts';
import { change, openStore, type State, type Store } from './state.ts';
import { activeExperiment, findVersion, forgetVersions, primaryName, takenBy, timeline } from './timeline.ts';
import { removeVersionFiles } from './version-files.ts';
import type { Version } from './version-list.ts';
import { planRestore } from './working-copy.ts';

function findOwn(state: State, hash: string): Version {
  const version = findVersion(state, hash);
  if (timeline(state, activeExperiment(state)).includes(version)) return version;
  throw new Failure('refused', 'This version belongs to another experiment.');
}

/** Brings the files to a version, but for those with changes. Answers whether they were at another one. */
function goTo(store: Store, hash: string): Promise<boolean> {
  return changeFiles(store, async (state) => {
    const version = findOwn(state, hash);
    if (version.hash === state.head.hash) return { reply: false };
    const plan = await planRestore(store, state, version.tree, 'keep-changes');
    await standOn(store, state, groundOf(state, version), plan.isPlaced);
    state.stage = null;
    state.head = { hash: version.hash, target: '' };
    return { plan, reply: true };
  });
}

/**
 * Makes one version the only one of the experiment. With a mode the files go to it too, but for those with changes
 * that are in no version: nobody has been asked about these.
 */
export async function squash(input: {
  workdir: string;
  hash: string;
  mode: string | undefined;
}): Promise<ProtoCmdSquashVersion> {
  const store = openStore(input.workdir);
  modeOf(input.mode);
  const reply = new ProtoCmdSquashVersion();
  // Another version may have what this one has lost: all of them stay when not every file can be brought back.
  if (input.mode !== undefined) reply.setRestored(await goTo(store, input.hash));
  const gone = await change(store, (state) => {
    const experiment = activeExperiment(state);
    const version = findOwn(state, input.hash);
    version.taken = takenBy(state, version);
    const name = primaryName(experiment);
    state.references = state.references.filter((each) => each.experiment !== experiment.id);
    state.references.push({ name, hash: version.hash, experiment: experiment.id });
    state.head = { hash: version.hash, target: name };
    if (version.hash !== experiment.base) version.parent = experiment.base;
    return forgetVersions(state);
  });
  removeVersionFiles(store, gone);
  return fill(reply, { removeresult: fill(new ProtoRemoveResult(), { removedversions: gone }) });
}
