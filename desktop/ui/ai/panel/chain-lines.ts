import type { AgentRun } from '../runs/agent-run.ts';

/** Where a run stands among those of its chain, as the list shows them. */
export type ChainPlace = 'only' | 'first' | 'middle' | 'last';

export interface ChainLine {
  place: ChainPlace;
  /** Some run of the chain goes on. */
  isRunning: boolean;
}

/** The connector of each run that belongs to a chain, by the run's id. */
export function chainLines(runs: readonly AgentRun[]): ReadonlyMap<string, ChainLine> {
  const lines = new Map<string, ChainLine>();
  const chains = Map.groupBy(
    runs.filter(({ chainId }) => chainId),
    ({ chainId }) => chainId,
  );
  for (const chain of chains.values()) {
    const isRunning = chain.some(({ status }) => status === 'running');
    for (const [at, { id }] of chain.entries()) lines.set(id, { place: placeOf(at, chain.length), isRunning });
  }
  return lines;
}

function placeOf(at: number, count: number): ChainPlace {
  if (count === 1) return 'only';
  if (at === 0) return 'first';
  return at === count - 1 ? 'last' : 'middle';
}
