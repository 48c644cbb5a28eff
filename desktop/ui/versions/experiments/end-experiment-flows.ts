import { inject, Injectable } from '@angular/core';
import { DecisionBroker, FlowSteps } from '../../core/index.ts';
import { TelemetryService } from '../../telemetry/index.ts';
import { XQStorageUIFlowService } from '../storage/xq-storage-ui-flow.service.ts';
import { applyGate, deleteGate, FinishAnswer, finishGate } from './experiment-gates.ts';
import { ExperimentSteps } from './experiment-steps.ts';
import { type Deed, ExperimentSwitching, type SwitchDecision } from './experiment-switching.ts';
import { ExperimentsService } from './experiments.service.ts';

/** Deletes an experiment, or leaves it for Main, with its changes or without. */
@Injectable({ providedIn: 'root' })
export class EndExperimentFlows {
  private readonly steps = inject(FlowSteps);
  private readonly experimentSteps = inject(ExperimentSteps);
  private readonly switching = inject(ExperimentSwitching);
  private readonly decisionBroker = inject(DecisionBroker);
  private readonly telemetryService = inject(TelemetryService);
  private readonly experimentsService = inject(ExperimentsService);
  private readonly xqStorageUIFlowService = inject(XQStorageUIFlowService);

  async deleteExperimentUIFlow(workdir: string, name: string): Promise<boolean> {
    const key = 'experimentDeleteResult';
    const label = this.experimentSteps.labelOf(workdir, name);
    if (!(await this.decisionBroker.decide(deleteGate(label)))) return this.experimentSteps.end(key, 'cancelled');
    if (!(await this.steps.attempt(() => this.experimentsService.removeExperiment(workdir, name))))
      return this.experimentSteps.end(key, 'failed');
    this.steps.inform(`Deleted experiment "${label}".`);
    this.experimentSteps.end(key, 'deleted');
    await this.experimentsService.requestExperiments(workdir);
    await this.xqStorageUIFlowService.autoReclaimAfterCleanupUIFlow(workdir);
    return true;
  }

  /** Brings the changes of the active experiment into the files of Main, where they wait for a version. */
  async applyExperimentUIFlow(workdir: string, name: string): Promise<boolean> {
    const key = 'experimentApplyResult';
    const label = this.experimentSteps.labelOf(workdir, name);
    if (this.experimentSteps.activeExperiment(workdir)?.getName() !== name) {
      this.steps.refuse(`"${label}" must be active to apply changes to main.`);
      return this.experimentSteps.end(key, 'failed');
    }
    const decision = await this.decideBeforeApply(workdir, label);
    if ('stops' in decision) return this.experimentSteps.end(key, decision.stops);

    const applied = await this.steps.attempt(() =>
      this.switching.carryOut(workdir, decision, this.goToMainWith(workdir, name, label)),
    );
    if (!applied) return this.experimentSteps.endBroken(key, workdir);
    this.steps.inform(`Applied "${label}" to Main.`);
    this.experimentSteps.end(key, 'applied');
    this.telemetryService.experimentAppliedToMain();
    await this.experimentSteps.catchUp(workdir);
    return true;
  }

  private goToMainWith(workdir: string, name: string, label: string): Deed {
    const { experimentsService: experiments } = this;
    return {
      title: `Applying "${label}" to Main…`,
      goTo: { name: undefined },
      tryOut: (saves) => experiments.tryExperimentMerge(workdir, name, saves),
      act: () => experiments.copyExperiment(workdir, name),
    };
  }

  private decideBeforeApply(workdir: string, label: string): Promise<SwitchDecision> {
    const refusal = `Unable to apply "${label}" to root until current changes are saved or reverted.`;
    return this.switching.resolveSwitchDecision(workdir, { refusal, gate: applyGate(label), unseen: 'failed' });
  }

  /** Goes back to Main. */
  async finishExperimentUIFlow(workdir: string, name: string): Promise<boolean> {
    const key = 'experimentFinishResult';
    const label = this.experimentSteps.labelOf(workdir, name);
    const refusal = `Unable to switch away from "${label}" until current changes are saved or reverted.`;
    const decision = await this.switching.resolveSwitchDecision(workdir, { refusal });
    if ('stops' in decision) return this.experimentSteps.end(key, decision.stops);
    const answer = await this.decisionBroker.decide(finishGate(label));
    if (!answer) return this.experimentSteps.end(key, 'cancelled');

    const applies = answer === FinishAnswer.Apply;
    const deed: Deed = applies
      ? this.goToMainWith(workdir, name, label)
      : { title: 'Switching to Main…', goTo: { name: undefined } };
    if (!(await this.steps.attempt(() => this.switching.carryOut(workdir, decision, deed))))
      return this.experimentSteps.endBroken(key, workdir);
    this.steps.inform(applies ? `Applied "${label}" to Main and switched.` : 'Switched to Main.');
    this.experimentSteps.end(key, 'finished');
    this.telemetryService.experimentFinishSwitch(applies);
    await this.experimentSteps.catchUp(workdir);
    await this.switching.notifyContextChanged(workdir, 'You are now working in Main.');
    return true;
  }
}
