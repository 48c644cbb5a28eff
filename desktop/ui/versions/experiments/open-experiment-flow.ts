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

    const onLeaving = decision.fate === 'save' ? '' : this.tellOfOlder(workdir);
    const label = name && this.experimentSteps.labelOf(workdir, name);
    const title = label ? `Switching to experiment "${label}"…` : 'Switching to Main…';
    const switched = await this.steps.attempt(() =>
      this.switching.carryOut(workdir, decision, { title, goTo: { name } }),
    );
    if (!switched) return this.experimentSteps.endBroken(key, workdir);

    this.steps.inform((label ? `Switched to experiment "${label}".` : 'Switched to Main.') + onLeaving);
    this.experimentSteps.end(key, 'switched');
    this.telemetryService.experimentSwitched(name ? 'experiment' : 'main');
    await this.experimentSteps.catchUp(workdir);
    const place = label ? `experiment "${label}"` : 'Main';
    await this.switching.notifyContextChanged(workdir, `You are now working in ${place}.${onLeaving}`);
    return true;
  }

  /** Whoever has gone back to an older version for good has saved nothing that says so. */
  private tellOfOlder(workdir: string): string {
    if (!this.ovkWorkspaceService.getHead(workdir)?.isDetached) return '';
    const { experimentSteps: steps } = this;
    const place = steps.isMainActive(workdir) ? 'Main' : `"${steps.activeExperiment(workdir)?.getLabel()}"`;
    return ` ${place} goes on from its newest version, not from the restored one.`;
  }
}
