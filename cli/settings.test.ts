import assert from 'node:assert/strict';
import {
  chmodSync,
  chownSync,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { tempFolder } from '../test/temp-folder.ts';
import { configure, settingsFor } from './settings.ts';
import { orvikHere, Team, Workspace } from './testing.ts';

test('what is written into a folder never ends up behind a link that was there', async () => {
  using team = await Team.make({ a: '1' });
  const server = ['--xqport', 'localhost', '--xquser', 'ann'];
  const [precious, free] = ['precious', 'free'].map((name) => join(team.folder, name)) as [string, string];
  writeFileSync(precious, 'mine\n');
  const folder = join(team.folder, 'downloaded');
  const there = new Workspace(orvikHere(team.env), folder);
  const cases: [file: string, ...args: string[]][] = [
    ['.xqconfig', 'create', 'client', 'new', folder, '--stream', '//depot/main', '--create-xqconfig', ...server],
    ['.xqconfig', 'create', 'xqconfig', ...server],
    ['.xqignore', 'ignore', 'x'],
  ];
  for (const [file, ...args] of cases)
    for (const target of [precious, free]) {
      mkdirSync(folder);
      symlinkSync(target, join(folder, file));
      assert.match(await there.failure(...args), /is a link to somewhere outside the folder/, args.join(' '));
      assert.equal(readFileSync(precious, 'utf8'), 'mine\n');
      assert(!existsSync(free));
      rmSync(folder, { recursive: true });
    }
});

test('settings above a folder count only from its owner or the system', { skip: process.getuid?.() !== 0 }, (t) => {
  const shared = tempFolder(t);
  const folder = join(shared, 'own/deep');
  const config = join(shared, '.xqconfig');
  mkdirSync(folder, { recursive: true });
  writeFileSync(config, 'XQPORT=ssl:evil:1666\n');
  chownSync(folder, 1000, 1000);
  for (const [owner, isFound] of [
    [65534, false],
    [1000, true],
    [0, true],
  ] as const) {
    chownSync(config, owner, owner);
    for (const workdir of [folder, join(folder, 'not yet')])
      assert.equal(settingsFor({ workdir }).configFile, isFound ? config : '', `${owner}`);
  }
});

test('settings that a team writes stay open to the team', { skip: process.platform === 'win32' }, (t) => {
  const workdir = tempFolder(t);
  const config = join(workdir, '.xqconfig');
  writeFileSync(config, 'XQPORT=localhost:1\n');
  chmodSync(config, 0o664);
  const usual = process.umask(0o022);
  t.after(() => process.umask(usual));
  configure({ workdir, xqport: 'localhost:2' });
  assert.deepEqual([readFileSync(config, 'utf8'), statSync(config).mode & 0o777], ['XQPORT=localhost:2\n', 0o664]);
});

test('the name of the settings file says whether the environment gives it', (t) => {
  const source = (): string =>
    settingsFor({ workdir: tmpdir() }).sources.find(({ name }) => name === 'XQCONFIG')!.source;
  t.after(() => delete process.env['XQCONFIG']);
  delete process.env['XQCONFIG'];
  assert.equal(source(), '');
  process.env['XQCONFIG'] = '.ours';
  assert.equal(source(), 'environment');
});
