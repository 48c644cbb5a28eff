import type { Revision } from './revisions.ts';

/** A revision of a file, as far as it matters to what travels between streams. */
type Step = Pick<Revision, 'rev' | 'type' | 'hash'>;

/** Revisions of a file that a submit has taken over from the same file of another stream. */
export interface Integration {
  /** Whether it went from the giving to the taking side. */
  forth: boolean;
  /** The last revision that was taken over. */
  from: number;
  /** The revision that took it over. */
  to: number;
  /** Whether that revision held nothing new beside what came with it. */
  pure: boolean;
}

/** One file in two streams. All lists begin with the oldest; a stream that never had the file has no revisions of it. */
export interface Pair<S extends Step = Revision> {
  giving: readonly S[];
  taking: readonly S[];
  integrations: readonly Integration[];
}

/** Names a content and the kind of file; empty for no file. */
const contentOf = (step: Step | undefined): string => (step?.hash ? `${step.type} ${step.hash}` : '');

/** The revision of either side that the other one has taken in last: what both have changed since. */
export function baseOf<S extends Step>({ giving, taking, integrations }: Pair<S>): S | undefined {
  const last = integrations.at(-1);
  return last && (last.forth ? giving : taking).find(({ rev }) => rev === last.from);
}

/** Whether the taking side has changed nothing since. */
export const isUntouched = <S extends Step>(pair: Pair<S>): boolean =>
  contentOf(pair.taking.at(-1)) === contentOf(baseOf(pair));

/**
 * The revisions of the giving side that the taking one has yet to see. What only came from there doesn't count: else
 * each merge would call for a copy back, and that one for a merge.
 */
export function waitingIn<S extends Step>(pair: Pair<S>): S[] {
  const { giving, taking, integrations } = pair;
  const head = contentOf(giving.at(-1));
  if (head === contentOf(taking.at(-1)) || head === contentOf(baseOf(pair))) return [];
  const seen = Math.max(0, ...integrations.filter(({ forth }) => forth).map(({ from }) => from));
  const echoes = new Set(integrations.filter(({ forth, pure }) => !forth && pure).map(({ to }) => to));
  return giving.filter(({ rev }) => rev > seen && !echoes.has(rev));
}
