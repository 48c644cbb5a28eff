import type { InWorkspace, MayAsk, MayAskAtGates } from './common-fields.ts';

interface Named extends InWorkspace {
  /** The name that an experiment keeps, not its label. */
  name: string;
}

interface Details {
  description?: string;
  /** As the experiment's property holds it: "(R=0.43:G=0.27:B=0.73:A=1.0)". */
  colorProperty?: string;
}

/** Experiments. Where a name or parent is left out, Main is meant. */
export interface ExperimentPayloads {
  'experiment.open': InWorkspace & MayAskAtGates & { name?: string };
  'experiment.create': InWorkspace & MayAskAtGates & Details & { name?: string };
  'experiment.create-child': InWorkspace & MayAskAtGates & Details & { parentName?: string; name?: string };
  'experiment.edit': Named & MayAsk & Details & { newLabel?: string };
  'experiment.delete': Named & MayAskAtGates;
  'experiment.apply': Named & MayAskAtGates;
  'experiment.finish': Named & MayAskAtGates;
  'experiment.close': Named & MayAskAtGates;
  'experiments.refresh': InWorkspace;
  'experiment.diff': Named;
  'experiment.drop-to-new-changelist': Named;
  'experiment.send-to-changelist': Named & MayAskAtGates;
}
