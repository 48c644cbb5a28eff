/** Leads people between experiments. */
export abstract class ExperimentsUIFlowService {
  /** Has unsaved changes saved or given up before a new experiment begins; false when it must not begin. */
  abstract resolveDirtyStateForNewChildExperiment(workdir: string): Promise<boolean>;
}
