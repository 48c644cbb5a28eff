import { MAIN_EXPERIMENT_ID } from './experiment-tree.ts';
import type { ProtoCmdListExperiment } from '../../schema/index.ts';

/** What stands for the line of work that a workspace is on. */
export interface ExperimentCard {
  /** Null for the main line. */
  experiment: ProtoCmdListExperiment | null;
  isActive: true;
}

export function activeExperimentCards(
  experiments: readonly ProtoCmdListExperiment[],
  activeId: string,
): ExperimentCard[] {
  const active = activeId === MAIN_EXPERIMENT_ID ? undefined : experiments.find((each) => each.getId() === activeId);
  return [{ experiment: active ?? null, isActive: true }];
}

/** The colour that people gave an experiment, in the store's own form. */
export function getColorProperty(experiment: ProtoCmdListExperiment): string | undefined {
  return experiment
    .getPropertiesList()
    .find((property) => property.getKey() === 'ue.color')
    ?.getValue();
}
