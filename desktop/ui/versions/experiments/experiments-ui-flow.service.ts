import { inject, Injectable } from '@angular/core';
import type { CommandBus, CommandContributor } from '../../core/index.ts';
import { CloseExperimentFlow } from './close-experiment-flow.ts';
import { CreateExperimentFlow } from './create-experiment-flow.ts';
import { EditExperimentFlow } from './edit-experiment-flow.ts';
import { EndExperimentFlows } from './end-experiment-flows.ts';
import { ExperimentChangelistFlows } from './experiment-changelist-flows.ts';
import { beginningCommands, changelistCommands, endingCommands, readingCommands } from './experiment-commands.ts';
import { ExperimentReadFlows } from './experiment-read-flows.ts';
import { ExperimentSwitching } from './experiment-switching.ts';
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

  /** Clears the way for an experiment that something else is about to begin. False when that must not go on. */
  async resolveDirtyStateForNewChildExperiment(workdir: string): Promise<boolean> {
    const refusal = 'Unable to proceed until current changes are saved or reverted.';
    const decision = await this.switching.resolveSwitchDecision(workdir, { refusal });
    if ('stops' in decision) return false;
    if (decision.mode) await this.switching.discardChanges(workdir);
    return true;
  }
}
