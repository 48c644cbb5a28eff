import { StaleAfterRunError, type StreamedBody } from '../core/index.ts';

/** Lets the window learn anew what a run may have changed, however it went, before anybody hears how that was. */
export async function refreshAfter(run: Promise<StreamedBody>, refresh: () => Promise<unknown>): Promise<StreamedBody> {
  const [ended] = await Promise.allSettled([run]);
  const [refreshed] = await Promise.allSettled([refresh()]);
  if (ended.status === 'rejected') throw ended.reason;
  if (refreshed.status === 'rejected') throw new StaleAfterRunError(ended.value, refreshed.reason);
  return ended.value;
}
