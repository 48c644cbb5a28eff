import { type CheckClock, isOverdue, recordCheckOutcome } from './check-clock.ts';

const DAY = 24 * 60 * 60 * 1000;

it.each([
  { checks: 'fails daily for 14 days', failing: [0, 3, 6, 9, 12, 14], since: 0, overdue: false },
  { checks: 'fails on day 15 as well', failing: [0, 3, 6, 9, 12, 15], since: 0, overdue: true },
  { checks: 'fails after a silence of 6 days', failing: [0, 6], since: 6, overdue: false },
  { checks: 'fails after a silence of 5 days', failing: [0, 5], since: 0, overdue: false },
  { checks: 'succeeds in between', failing: [0, 4], succeeding: 3, since: 4, overdue: false },
])('whoever $checks has failed since day $since', ({ failing, succeeding, since, overdue }) => {
  const days = [...failing, ...(succeeding ? [succeeding] : [])].sort((a, b) => a - b);
  let clock: CheckClock | undefined;
  for (const day of days) clock = recordCheckOutcome(clock, day === succeeding, (day + 1) * DAY);
  const now = clock!.lastCheckedAt;
  expect([clock!.firstFailedAt, isOverdue(clock!, now)]).toEqual([(since + 1) * DAY, overdue]);
});
