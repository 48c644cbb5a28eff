const DAY_MS = 24 * 60 * 60 * 1000;
/** Whoever fails for longer than this is forgotten. */
export const PRUNE_WINDOW_MS = 14 * DAY_MS;
/** After a longer silence a failure says nothing about the time before it. */
export const STALE_CHECK_GAP_MS = 5 * DAY_MS;

/** When a server and user were last checked, and since when every check has failed. */
export interface CheckClock {
  lastCheckedAt: number;
  /** Absent while the last check succeeded. */
  firstFailedAt?: number;
}

export function recordCheckOutcome(clock: CheckClock | undefined, succeeded: boolean, now: number): CheckClock {
  if (succeeded) return { lastCheckedAt: now };
  const silent = clock && now - clock.lastCheckedAt > STALE_CHECK_GAP_MS;
  return { lastCheckedAt: now, firstFailedAt: (silent ? undefined : clock?.firstFailedAt) ?? now };
}

export function isOverdue({ firstFailedAt }: CheckClock, now: number): boolean {
  return firstFailedAt !== undefined && now - firstFailedAt > PRUNE_WINDOW_MS;
}
