import { inject, Injectable } from '@angular/core';
import { FlowSteps } from '../../core/index.ts';
import { TelemetryService } from '../../telemetry/index.ts';
import { OvkWorkspaceService } from '../store/ovk-workspace.service.ts';
import { ExperimentSteps } from './experiment-steps.ts';
import { ExperimentSwitching } from './experiment-switching.ts';

/** Switches to another experiment, or to Main. */
@Injectable({ providedIn: 'root' })
export class OpenExperimentFlow {
  private readonly steps = inject(FlowSteps);
  private readonly experimentSteps = inject(ExperimentSteps);
  private readonly switching = inject(ExperimentSwitching);
  private readonly ovkWorkspaceService = inject(OvkWorkspaceService);
  private readonly telemetryService = inject(TelemetryService);

  async openExperimentUIFlow(workdir: string, name?: string): Promise<boolean> {
    const key = 'experimentSwitchResult';
    const refusal = 'Unable to switch until current changes are saved or reverted.';
    const decision = await this.switching.resolveSwitchDecision(workdir, { refusal, goTo: { name } });
    if ('stops' in decision) return this.experimentSteps.end(key, decision.stops);

    const left = decision.fate === 'save' ? '' : this.olderLeft(workdir);
    const label = name && this.experimentSteps.labelOf(workdir, name);
    const title = label ? `Switching to experiment "${label}"…` : 'Switching to Main…';
    const switched = await this.steps.attempt(() =>
      this.switching.carryOut(workdir, decision, { title, goTo: { name } }),
    );
    if (!switched) return this.experimentSteps.endBroken(key, workdir);

    const done = label ? `Switched to experiment "${label}".` : 'Switched to Main.';
    // Whoever has gone back for good has saved nothing that says so.
    this.steps.inform(left ? `${done} ${left} goes on from its newest version, not from the restored one.` : done);
    this.experimentSteps.end(key, 'switched');
    this.telemetryService.experimentSwitched(name ? 'experiment' : 'main');
    await this.experimentSteps.catchUp(workdir);
    const place = label ? `experiment "${label}"` : 'Main';
    await this.switching.notifyContextChanged(workdir, `You are now working in ${place}.`);
    return true;
  }

  /** What is on an older version. */
  private olderLeft(workdir: string): string {
    if (!this.ovkWorkspaceService.getHead(workdir)?.isDetached) return '';
    const { experimentSteps: steps } = this;
    return steps.isMainActive(workdir) ? 'Main' : `"${steps.activeExperiment(workdir)?.getLabel()}"`;
  }
}
