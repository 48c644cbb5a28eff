const PAUSE_MS = 10_000;
/** Timers stand still while the machine sleeps, or end late, but the clock goes on. */
const SLEEP_MS = 60_000;

/**
 * Whoever wakes the machine comes back to the window, also where no lock screen has taken the focus: then nobody else tells those
 * who look for news with it.
 */
export function lookAfterSleep(): void {
  let last = Date.now();
  setInterval(() => {
    const hasSlept = Date.now() - last > PAUSE_MS + SLEEP_MS;
    last = Date.now();
    if (hasSlept && document.hasFocus()) dispatchEvent(new Event('focus'));
  }, PAUSE_MS);
}
