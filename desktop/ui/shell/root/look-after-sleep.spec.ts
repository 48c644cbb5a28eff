import { lookAfterSleep } from './look-after-sleep.ts';

it.each([
  ['a pause', 5000, true, 0],
  ['a night', 8 * 3_600_000, true, 1],
  ['a night behind another window', 8 * 3_600_000, false, 0],
])('looks for news after %s', (_, sleep, isInFront, expected) => {
  vi.useFakeTimers();
  vi.spyOn(document, 'hasFocus').mockReturnValue(isInFront);
  const looks = vi.fn();
  addEventListener('focus', looks);
  lookAfterSleep();
  vi.advanceTimersByTime(25_000);
  vi.setSystemTime(Date.now() + sleep);
  vi.advanceTimersByTime(60_000);
  removeEventListener('focus', looks);
  vi.useRealTimers();
  expect(looks).toHaveBeenCalledTimes(expected);
});
