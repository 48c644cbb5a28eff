const looks = /^(?:--version|describe|diff|is|list|ping|print|render|status|sync thumb|reconcile attributes)\b/;

/** Whether a run of the back end only looks. Every other may change something. */
export const onlyLooks = (args: readonly string[]): boolean =>
  looks.test(args.slice(0, 2).join(' ')) || args.includes('--preview');

let changes = 0;

/** Hears of every run that has ended. */
export function noteEnd(args: readonly string[]): void {
  if (!onlyLooks(args)) changes++;
}

/**
 * Asks once more when something has changed meanwhile. The answer may lack that, and must not take the place of a newer
 * one, nor may anybody who has asked after the change get it.
 */
export async function askUnchanged<T>(ask: () => Promise<T>): Promise<T> {
  for (;;) {
    const before = changes;
    const answer = await ask();
    if (changes === before) return answer;
  }
}
