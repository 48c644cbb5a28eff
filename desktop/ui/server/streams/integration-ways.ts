import { copyUpRefusal, mergeDownRefusal, type FlowRefusal, type NeighbourEdge } from './stream-flow-rules.ts';

/** One of the two ways in which a stream takes changes from a neighbour, with its words. */
export interface IntegrationWay {
  direction: IntegrationDirection;
  /** "merge down" */
  verb: string;
  /** Names it in the description of the changelist. */
  word: string;
  /** Why it can't be taken from there. */
  refusalOf(edge: NeighbourEdge | undefined): FlowRefusal;
}

export const IntegrationDirection = { MergeDown: 'mergeDown', CopyUp: 'copyUp' } as const;
export type IntegrationDirection = (typeof IntegrationDirection)[keyof typeof IntegrationDirection];

export const mergeDown: IntegrationWay = {
  direction: IntegrationDirection.MergeDown,
  verb: 'merge down',
  word: 'Merge',
  refusalOf: mergeDownRefusal,
};

export const copyUp: IntegrationWay = {
  direction: IntegrationDirection.CopyUp,
  verb: 'copy up',
  word: 'Copy',
  refusalOf: copyUpRefusal,
};
