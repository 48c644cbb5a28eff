/** A revision of a file, as far as it matters to what travels between streams. */
export interface Revision {
  rev: number;
  change: number;
  /** Names the content and the kind of file; empty for a revision that deleted it. */
  content: string;
}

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
export interface Pair {
  giving: readonly Revision[];
  taking: readonly Revision[];
  integrations: readonly Integration[];
}

const headOf = (revisions: readonly Revision[]): string => revisions.at(-1)?.content ?? '';

/** The content that both sides had last. */
function baseOf({ giving, taking, integrations }: Pair): Revision | undefined {
  const last = integrations.at(-1);
  return last && (last.forth ? giving : taking).find(({ rev }) => rev === last.from);
}

/**
 * The revisions of the giving side that the taking one has yet to see. What only came from there doesn't count: else
 * each merge would call for a copy back, and that one for a merge.
 */
export function waitingIn(pair: Pair): Revision[] {
  const { giving, taking, integrations } = pair;
  const head = headOf(giving);
  if (head === headOf(taking) || head === baseOf(pair)?.content) return [];
  const seen = Math.max(0, ...integrations.filter(({ forth }) => forth).map(({ from }) => from));
  const echoes = new Set(integrations.filter(({ forth, pure }) => !forth && pure).map(({ to }) => to));
  return giving.filter(({ rev }) => rev > seen && !echoes.has(rev));
}

/** How the taking side comes to what waits. Only `merge` can end in a conflict. */
export type Step = 'nothing' | 'take' | { merge: Revision | undefined };

export function stepFor(pair: Pair): Step {
  if (!waitingIn(pair).length) return 'nothing';
  const base = baseOf(pair);
  return headOf(pair.taking) === (base?.content ?? '') ? 'take' : { merge: base };
}
