import type { InteractionMode } from '../command-descriptor.ts';

/** The root folder of the workspace that a command acts on. */
export interface InWorkspace {
  workdir: string;
}

/** For a command that may ask something: of the person at the window, or of nobody. */
export interface MayAsk {
  /** Undefined only in what a caller by name sent wrongly, and that never runs. */
  interaction: InteractionMode | undefined;
}

/** The questions are gates, and a caller can answer them beforehand: the gate's id to the id of an option. */
export interface MayAskAtGates extends MayAsk {
  answers?: Record<string, string>;
}
