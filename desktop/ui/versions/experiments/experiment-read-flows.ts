import { inject, Injectable } from '@angular/core';
import { FlowSteps } from '../../core/index.ts';
import { ExperimentsService } from './experiments.service.ts';

/** Reads the experiments anew, and what they have changed. */
@Injectable({ providedIn: 'root' })
export class ExperimentReadFlows {
  private readonly steps = inject(FlowSteps);
  private readonly experimentsService = inject(ExperimentsService);

  async refreshExperimentsUIFlow(workdir: string): Promise<boolean> {
    await this.experimentsService.requestExperiments(workdir);
    return true;
  }

  /** Whoever asked finds the comparison at the service. */
  diffExperimentUIFlow(workdir: string, name: string): Promise<boolean> {
    return this.steps.attempt(() => this.experimentsService.requestExperimentDiff(workdir, name));
  }
}
