import { manifest } from '../../../app/shared/manifest.ts';
import { LogSeverity } from '../../core/index.ts';
import { CannedBackEnd } from '../../testing/canned-back-end.ts';
import { installNodeHost } from '../../testing/node-host.ts';
import { diagnosticReport } from './diagnostic-report.ts';

const backEnd = new CannedBackEnd();
beforeEach(() => {
  installNodeHost();
  backEnd.install();
});
afterEach(() => backEnd.remove());

const entry = (message: string, severity: LogSeverity) => ({
  timestamp: new Date(0),
  loggerName: 'orvik',
  severity,
  message,
});

it('tells of the program, the folder, the back end and the log, but no password', async () => {
  const envvars = [
    { name: 'XQPASSWD', value: 'pst', source: 'enviro' },
    { name: 'XQUSER', value: 'yes', source: 'config' },
  ];
  backEnd.reply = JSON.stringify({ body: { envvars }, header: {} });
  const log = [entry('first\nsecond', LogSeverity.Error), entry('x'.repeat(200), LogSeverity.Warning)];
  const report = await diagnosticReport({ workdir: '/art', absPath: '/art/sea', xqservers: ['forge:1666'], log });
  expect(report.split('\n').slice(0, 3)).toEqual([
    expect.stringMatching(/^currentDate: \d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/),
    'app:',
    expect.stringContaining(`  version: v${manifest.version}/linux/`),
  ]);
  expect(report).not.toContain('pst');
  expect(report.slice(report.indexOf('  workdir'))).toBe(
    `  workdir: /art
  absPath: /art/sea
  xqservers:
    - forge:1666
cli:
  info:
    envvars:
      - name: XQPASSWD
        value: <masked>
        source: enviro
      - name: XQUSER
        value: yes
        source: config
  config:
    envvars:
      - name: XQPASSWD
        value: <masked>
        source: enviro
      - name: XQUSER
        value: yes
        source: config
logs:
  - |-
    first
    second (ERROR)
  - ${'x'.repeat(200)}`,
  );
  expect(backEnd.asked.map((args) => args.join(' ')).sort()).toEqual([
    'describe config --workdir /art --format json',
    'describe info --workdir /art --format json',
  ]);
});

it('takes a reply without a body whole', async () => {
  backEnd.reply = JSON.stringify({ body: '', note: 'empty' });
  expect(await diagnosticReport({ workdir: '/', absPath: '', xqservers: [], log: [] })).toContain(
    `cli:\n  info:\n    body: ""\n    note: empty\n`,
  );
});
