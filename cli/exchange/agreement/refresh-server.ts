import { openSite } from '../../server/site.ts';
import type { CommandLine } from '../../settings.ts';
import { readState } from '../../store/state/state.ts';
import { isUnfinished } from '../../store/working/unfinished.ts';
import { asAhead, markFor, readMark } from './mark.ts';
import { findStore, workOf } from './work.ts';

/**
 * For commands that go by the server's list alone: updates it if a restore or a switch has changed the files since.
 * Nobody waits for a running sync or restore, which do so themselves.
 */
export async function refreshServer(input: CommandLine): Promise<void> {
  const store = findStore(input.workdir);
  if (!store) return;
  const work = workOf(openSite(input), store);
  const mark = readMark(work);
  const now = markFor(work, readState(store));
  if (mark === now || mark === asAhead(now) || isUnfinished(store.folder)) return;
  // Only now, since it loads much that a look doesn't need.
  await (await import('./agree.ts')).openInAgreement(input);
}
