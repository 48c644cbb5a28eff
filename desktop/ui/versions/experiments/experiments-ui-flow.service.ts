import { inject, Injectable } from '@angular/core';
import type { CommandBus, CommandContributor } from '../../core/index.ts';
import { CloseExperimentFlow } from './close-experiment-flow.ts';
import { CreateExperimentFlow } from './create-experiment-flow.ts';
import { EditExperimentFlow } from './edit-experiment-flow.ts';
import { EndExperimentFlows } from './end-experiment-flows.ts';
import { ExperimentChangelistFlows } from './experiment-changelist-flows.ts';
import { beginningCommands, changelistCommands, endingCommands, readingCommands } from './experiment-commands.ts';
import { ExperimentReadFlows } from './experiment-read-flows.ts';
import { type Deed, ExperimentSwitching } from './experiment-switching.ts';
import { OpenExperimentFlow } from './open-experiment-flow.ts';

/** Brings the commands of experiments. Each runs one flow, which asks, acts and tells how it went by itself. */
@Injectable({ providedIn: 'root' })
export class ExperimentsUIFlowService implements CommandContributor {
  private readonly switching = inject(ExperimentSwitching);
  private readonly commands = [
    ...beginningCommands({
      opening: inject(OpenExperimentFlow),
      creation: inject(CreateExperimentFlow),
      editing: inject(EditExperimentFlow),
    }),
    ...endingCommands({ ending: inject(EndExperimentFlows), closing: inject(CloseExperimentFlow) }),
    ...readingCommands(inject(ExperimentReadFlows)),
    ...changelistCommands(inject(ExperimentChangelistFlows)),
  ];

  registerCommands(commandBus: CommandBus): void {
    for (const registered of this.commands) commandBus.register(...registered);
  }

  /**
   * Asks what becomes of unsaved changes before something else begins an experiment. Answers with what clears the way and
   * does that, once nothing is left to ask; with nothing when it must not go on.
   */
  async resolveDirtyStateForNewChildExperiment(
    workdir: string,
  ): Promise<(<T>(deed: Deed<T>) => Promise<T | undefined>) | undefined> {
    const refusal = 'Unable to proceed until current changes are saved or reverted.';
    const decision = await this.switching.resolveSwitchDecision(workdir, { refusal });
    if ('stops' in decision) return undefined;
    return (deed) => this.switching.carryOut(workdir, decision, deed);
  }
}
