import type { CrashReportEvent } from './crash-report-event.ts';
import { expectedBlockingDialog, filterCrashReport } from './crash-report-filter.ts';
import { removePathAndFileSubstring } from './crash-report-scrubbing.ts';

it.each([
  ['/home/u/art/cat.png', '********.png'],
  ['C:\\art\\scene', '********'],
  ['http://127.0.0.1:8080/home/u/cat.png', 'http://127.0.0.1:8080/home/u/cat.png'],
  ['https://example.org/home/u/cat.png', '********.png'],
  ['no separator at all.', 'no separator at all.'],
  ['', ''],
  ['Cannot open the file\n/home/u/cat.png', 'Cannot open the file'],
  ['Cannot open /home/u/cat.png\n%2Fhome%2Fu', 'Cannot open /home/u/cat.png'],
  ['Cannot open /home/u/cat.png\nat line 3', '********.png\nat line 3'],
  [
    'file:///opt/orvik/index.html#/workspace?cwd=%2Fhome%2Fu%2Fart',
    'file:///opt/orvik/index.html#/workspace?cwd=********',
  ],
  ['index.html#/workspace?cwd=%2Fhome%2Fu.b%2Fcat.png', 'index.html#/workspace?cwd=********.png'],
  ['index.html#/workspace?cwd=/home/u', 'index.html#/workspace?cwd=********'],
  ['index.html#/workspace?cwd=art', 'index.html#/workspace?cwd=********'],
  ['Navigation failed\nindex.html?cwd=%2Fhome', 'Navigation failed'],
])('a report says %j as %j', (text, masked) => {
  expect(removePathAndFileSubstring(text)).toBe(masked);
});

const sharing = { shareLevel: 1, backEndVersion: '2026.7' };
const report = (more: Partial<CrashReportEvent> = {}): CrashReportEvent => ({
  id: '1',
  time: '2026-07-01T10:00:00.000Z',
  release: '1.2.3',
  ...more,
});
const error = (value: string) => report({ exception: { values: [{ type: 'Error', value }] } });
const measured = (flag: unknown) =>
  report({
    type: 'transaction',
    spans: [{ name: 'open', start: 0, end: 9, data: { [expectedBlockingDialog]: flag } }],
  });

it.each([
  { what: 'an error', event: error('x'), facts: sharing, passes: true },
  { what: 'an error at share level 0', event: error('x'), facts: { ...sharing, shareLevel: 0 }, passes: false },
  {
    what: 'feedback at share level 0',
    event: report({ type: 'feedback' }),
    facts: { ...sharing, shareLevel: 0 },
    passes: true,
  },
  {
    what: 'an error of a developer build',
    event: error('x'),
    facts: { ...sharing, backEndVersion: 'unknown@7' },
    passes: false,
  },
  {
    what: 'a transaction of a developer build',
    event: report({ type: 'transaction' }),
    facts: { ...sharing, backEndVersion: 'unknown@7' },
    passes: true,
  },
  {
    what: "the editor's noise",
    event: error('[createInstance] x depends on UNKNOWN service markerNavigationService.'),
    facts: sharing,
    passes: false,
  },
  { what: 'a transaction that waited for a dialog', event: measured(true), facts: sharing, passes: false },
  { what: 'a transaction with the mark as text', event: measured('true'), facts: sharing, passes: true },
])('$what passes: $passes', ({ event, facts, passes }) => {
  expect(filterCrashReport(event, facts) !== null).toBe(passes);
});

it('sends an error without paths, trail and e-mail address, but with its call stack', () => {
  const loop: Record<string, unknown> = { filename: '/home/u/loop.txt' };
  loop['self'] = loop;
  const event = report({
    message: 'Lost /home/u/a.png',
    exception: {
      values: [{ type: 'Error', value: 'Lost /home/u/a.png', stacktrace: { text: 'at x (/opt/orvik/main.js)' } }],
    },
    breadcrumbs: [{ message: 'opened /home/u' }],
    user: { id: '7', email: 'mira@example.org' },
    deep: [{ more: loop }],
  });
  expect(filterCrashReport(event, sharing)).toEqual({
    ...report(),
    message: '********.png',
    exception: {
      values: [{ type: 'Error', value: '********.png', stacktrace: { text: 'at x (/opt/orvik/main.js)' } }],
    },
    breadcrumbs: [],
    user: { id: '7' },
    deep: [{ more: { filename: '********.txt', self: expect.anything() } }],
  });
});

it("keeps the sender's address and words in feedback", () => {
  const event = report({ type: 'feedback', message: 'The path a/b is wrong', user: { email: 'mira@example.org' } });
  expect(filterCrashReport(event, sharing)).toMatchObject({
    message: 'The path a/b is wrong',
    user: { email: 'mira@example.org' },
  });
});
