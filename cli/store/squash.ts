import { ProtoCmdSquashVersion, ProtoRemoveResult } from '../../desktop/ui/schema/index.ts';
import { Failure } from '../failure.ts';
import { fill } from '../fill.ts';
import { groundOf } from './ground.ts';
import { modeOf } from './restore.ts';
import { change, openStore } from './state.ts';
import { activeExperiment, findVersion, forgetVersions, primaryName, takenBy, timeline } from './timeline.ts';
import { removeVersionFiles } from './version-files.ts';
import { checkLost, placeVersion, planRestore } from './working-copy.ts';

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
  const gone = await change(store, async (state) => {
    const experiment = activeExperiment(state);
    const version = findVersion(state, input.hash);
    if (!timeline(state, experiment).includes(version))
      throw new Failure('refused', 'This version belongs to another experiment.');
    if (input.mode !== undefined && version.hash !== state.head.hash) {
      // Another version may have what this one has lost, so all of them stay then.
      const plan = await planRestore(store, state, version.tree, 'keep-changes');
      checkLost(await placeVersion(store, state, plan, groundOf(state, version)));
      state.stage = null;
      reply.setRestored(true);
    }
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
