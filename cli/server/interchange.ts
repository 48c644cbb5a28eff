import type { Revision } from './revisions.ts';

/** What merges between streams compare of a revision. */
type Step = Pick<Revision, 'rev' | 'type' | 'hash'>;

/** A submitted merge or copy of a file from one stream to the other. */
export interface Integration {
  /** Whether it went from the giving to the taking side. */
  forth: boolean;
  /** The last revision that was taken over. */
  from: number;
  /** The revision that took it over. */
  to: number;
  /** Whether that revision has only what was taken over, without edits of its own. */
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

/** The base of a three-way merge: the last revision that either side took over from the other. */
export function baseOf<S extends Step>({ giving, taking, integrations }: Pair<S>): S | undefined {
  const last = integrations.at(-1);
  return last && (last.forth ? giving : taking).find(({ rev }) => rev === last.from);
}

/** Whether the taking side has changed nothing since. */
export const isUntouched = <S extends Step>(pair: Pair<S>): boolean =>
  contentOf(pair.taking.at(-1)) === contentOf(baseOf(pair));

/**
 * The revisions of the giving side that the taking side lacks. Those that only brought over changes of the taking side
 * don't count: else each merge would call for a copy back, and that one for a merge.
 */
export function waitingIn<S extends Step>(pair: Pair<S>): S[] {
  const { giving, taking, integrations } = pair;
  const head = contentOf(giving.at(-1));
  if (head === contentOf(taking.at(-1)) || head === contentOf(baseOf(pair))) return [];
  const seen = Math.max(0, ...integrations.filter(({ forth }) => forth).map(({ from }) => from));
  const echoes = new Set(integrations.filter(({ forth, pure }) => !forth && pure).map(({ to }) => to));
  return giving.filter(({ rev }) => rev > seen && !echoes.has(rev));
}
