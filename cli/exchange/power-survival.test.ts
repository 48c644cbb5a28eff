import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import {
  closeSync,
  fsyncSync,
  mkdtempSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import os, { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { orvikHere, pick, seedChance, survivalTime, Team, Workspace } from '../testing.ts';

// Plays a power cut some seconds after commands have ended well, and then a disk that is pulled out at once, while the
// machine runs on. They work on a small disk of its own, which is then stopped with all that it hasn't written yet. For that, this file starts itself again in a mount namespace, and there
// for each step, so that no file is open on that disk when it goes.

const place = process.env['ORVIK_POWER_PLACE'] ?? '';
const step = process.env['ORVIK_POWER_STEP'];
/** The case after which the disk is pulled out: each run waits until what it has written is there. */
const pulledAfter = process.env['ORVIK_POWER_PULLED'];

interface Ended {
  status: number | null;
  output: string;
}

function start(name: string, folder: string, command: string, ...args: string[]): Ended {
  const env = { ...process.env, ORVIK_POWER_PLACE: folder, ORVIK_POWER_STEP: name, NODE_TEST_CONTEXT: '' };
  const { status, stdout, stderr } = spawnSync(command, [...args, import.meta.filename], { env, encoding: 'utf8' });
  return { status, output: `${stdout}${stderr}` };
}

function must({ status, output }: Ended): void {
  assert.equal(status, 0, output);
}

const shell = (script: string, folder = place): Ended => {
  const { status, stdout, stderr } = spawnSync('sh', ['-ec', `cd "$0"; ${script}`, folder], { encoding: 'utf8' });
  return { status, output: `${stdout}${stderr}` };
};

const makeDisk =
  'mount -t tmpfs tmpfs .; cd "$0"; truncate -s 256M new; mkfs.ext4 -qF new; mkdir disk; mount -o loop new disk';
/** Stops the file system (EXT4_IOC_SHUTDOWN) without a last write of its journal. */
const cutPower = `perl -e '$how = pack("L", 2); open(D, "<disk") && ioctl(D, 0x8004587d, $how) || die'; umount disk`;

/** Why no power cut can be played here, if so. */
function obstacle(): string | false {
  const folder = mkdtempSync(join(tmpdir(), 'orvik-power-'));
  const args = ['--mount', 'sh', '-ec', `cd "$0"; ${makeDisk}; ${cutPower}`, folder];
  const { status } = spawnSync('unshare', args, { stdio: 'ignore' });
  rmSync(folder, { recursive: true });
  return status !== 0 && 'this needs root, a loop device, mkfs.ext4 and perl';
}

const lines = (text: string): string => text.replaceAll(' ', '\n');
const many = (text: string): Record<string, string> =>
  Object.fromEntries(Array.from({ length: 105 }, (_, i) => [`many/${i % 3}/${i}`, `${text} ${i}`]));

async function submit(workspace: Workspace, files: Record<string, string>): Promise<void> {
  await workspace.run('sync', 'changelist');
  const known = Object.keys(files).filter((path) => path in workspace.files());
  if (known.length) await workspace.run('checkout', ...known);
  workspace.write(files);
  await workspace.run('reconcile', 'included');
  await workspace.run('submit', 'cl', '--description', 'x');
}

/** Keeps a change that somebody makes by hand, as the system does within half a minute. */
function keep(path: string): void {
  const file = openSync(path, 'r');
  fsyncSync(file);
  closeSync(file);
}

interface Case {
  /** What lies on the disk long before. */
  before?(ann: Workspace, bob: Workspace): Promise<unknown>;
  /** The last thing before the power fails. */
  last(ann: Workspace, bob: Workspace): Promise<unknown>;
}

const first = { text: lines('a b c d e '), other: 'first', gone: 'first', ...many('first') };
const second = { text: lines('A b c d e '), other: 'second', 'new/file': 'second', ...many('second') };

const streams = [{ path: '//depot/main' }, { path: '//depot/dev', type: 'development', parent: '//depot/main' }];

const twoVersions = async (ann: Workspace): Promise<void> => {
  ann.write(second);
  ann.remove('gone');
  await ann.save('second');
};
const twoSides = async (ann: Workspace): Promise<void> => {
  await ann.run('create', 'experiment', 'Night');
  await ann.run('use', 'experiment', 'Night');
  ann.write(second);
  ann.remove('gone');
  await ann.save('second');
  await ann.run('use', 'experiment');
};

const cases: Record<string, Case> = {
  // The first, since reclaiming may wait for all that others have written.
  'apply an experiment, delete it and reclaim': {
    before: twoSides,
    async last(ann) {
      await ann.text('copy', 'experiment', 'Night');
      await ann.text('remove', 'experiment', 'Night');
      await ann.run('prune', 'unreferenced');
    },
  },
  'sync what is new': {
    before: (_, bob) =>
      submit(bob, {
        'fresh/a': 'fresh',
        ...Object.fromEntries(Object.entries(many('fresh')).map(([path, text]) => [`fresh/${path}`, text])),
      }),
    last: (ann) => ann.run('sync', 'changelist'),
  },
  'sync what others changed': {
    before: (_, bob) => submit(bob, second),
    last: (ann) => ann.run('sync', 'changelist', '--rebase'),
  },
  'sync and check out': {
    before: (_, bob) => submit(bob, second),
    async last(ann) {
      await ann.run('sync', 'files', '...');
      await ann.run('checkout', 'new/file', 'other');
    },
  },
  merge: {
    async before(ann, bob) {
      await submit(bob, second);
      await ann.run('checkout', 'text');
      ann.write({ text: lines('a b c d E ') });
      await ann.failure('submit', 'cl', '--description', 'x');
    },
    last: (ann) => ann.run('resolve', 'xq', 'text'),
  },
  'restore a version': {
    before: twoVersions,
    last: async (ann) => ann.run('restore', 'version', (await ann.run('list', 'versions')).versionsList.at(-1).hash),
  },
  'restore a folder': {
    before: twoVersions,
    async last(ann) {
      ann.remove('many');
      await ann.run('restore', 'item', 'HEAD', 'many');
    },
  },
  'discard changes': {
    async before(ann) {
      ann.write(second);
      ann.remove('gone');
    },
    last: (ann) => ann.run('restore', 'version', 'HEAD', '--mode=hard'),
  },
  'switch to an experiment': { before: twoSides, last: (ann) => ann.run('use', 'experiment', 'Night') },
  unshelve: {
    async before(_, bob) {
      await bob.run('sync', 'changelist', '--rebase');
      await bob.run('checkout', 'text', 'other');
      bob.write(second);
      const { changelist } = await bob.run('create', 'changelist', '--description', 'x');
      await bob.run('reconcile', 'included', '--changelist', changelist);
      await bob.run('shelve', changelist);
    },
    last: async (ann, bob) => {
      const [{ change }] = (await bob.run('list', 'changelists', 'shelved', '--root-only', '--cross-workspace-mine'))
        .changelistsList;
      await ann.run('unshelve', change);
    },
  },
  'free files': {
    async before(ann) {
      await ann.run('checkout', 'text', 'other', 'many/...');
      ann.write({ text: 'mine', other: 'mine', ...many('mine') });
    },
    last: (ann) => ann.run('revert', '...'),
  },
  'merge a stream': {
    async before(ann) {
      await ann.run('switch', 'stream', '//depot/dev');
      await ann.run('sync', 'changelist', '--rebase');
    },
    last: (ann) => ann.run('merge', 'stream'),
  },
  'go on by hand': {
    before: (_, bob) =>
      submit(bob, { emptied: 'x'.repeat(5000), deleted: 'x', edited: 'x', moved: 'x', other: 'second' }),
    async last(ann) {
      await ann.run('sync', 'changelist');
      const at = (path: string): string => join(ann.root, path);
      await ann.run('checkout', 'emptied', 'edited');
      truncateSync(at('emptied'));
      writeFileSync(at('edited'), 'edited');
      rmSync(at('deleted'));
      renameSync(at('moved'), at('renamed'));
      for (const path of ['emptied', 'edited', 'renamed', '']) keep(at(path));
    },
  },
};

async function play(): Promise<void> {
  const seed = seedChance();
  const next = (name: string): void => must(start(name, place, process.execPath));
  must(shell(makeDisk));
  next('prepare');
  must(shell('umount disk'));
  let rounds = 0;
  for (const end = Date.now() + survivalTime; rounds < 2 || Date.now() < end; rounds++) {
    const pulled = rounds % 2 ? pick(Object.keys(cases)) : '';
    process.env['ORVIK_POWER_PULLED'] = pulled;
    must(shell('cp --sparse=always new used; mount -o loop used disk'));
    next('work');
    // The system writes which files there are every 5 seconds, and what is in them much later.
    const wait = pulled ? 0 : rounds % 4 ? Math.random() * 7 : 7;
    must(shell(`sleep ${wait}; ${cutPower}; mount -o loop used disk`));
    const { status, output } = start('look', place, process.execPath);
    assert.equal(status, 0, `${pulled ? `Pulled after "${pulled}"` : `Cut after ${wait} s`}, seed ${seed}: ${output}`);
    must(shell('umount disk'));
  }
  console.log(`${rounds} disks stopped, each after ${Object.keys(cases).length} commands`);
}

const note = (name: string, content: object): void => writeFileSync(join(place, name), JSON.stringify(content));
const noted = (name: string): Record<string, any> => JSON.parse(readFileSync(join(place, name), 'utf8')) as object;

async function prepare(): Promise<void> {
  process.env['TMPDIR'] = join(place, 'disk');
  const teams: Record<string, Pick<Team, 'folder' | 'env'>> = {};
  for (const [name, { before }] of Object.entries(cases)) {
    const team = await Team.make(first, { streams });
    await team.ann.run('sync', 'changelist', '--rebase');
    await before?.(team.ann, team.bob);
    teams[name] = team;
  }
  note('teams', teams);
}

const memberOf = ({ folder, env }: Pick<Team, 'folder' | 'env'>, name: string): Workspace =>
  new Workspace(orvikHere(env), join(folder, name));

async function viewOf(ann: Workspace): Promise<object> {
  const changes = await ann.status();
  return { changes, files: ann.files() };
}

async function work(): Promise<void> {
  const seen: Record<string, object> = {};
  const teams = Object.entries(noted('teams'));
  teams.sort(([one], [other]) => Number(one === pulledAfter) - Number(other === pulledAfter));
  for (const [name, team] of teams) {
    // Only the disk of the home folder can't be pulled out.
    if (pulledAfter) team.env.HOME = place;
    const ann = memberOf(team, 'ann');
    await cases[name]!.last(ann, memberOf(team, 'bob'));
    seen[name] = await viewOf(ann);
  }
  note('seen', seen);
}

async function look(): Promise<void> {
  // The machine was started after all that.
  if (!pulledAfter) os.uptime = () => -60;
  const [teams, seen] = [noted('teams'), noted('seen')];
  for (const name of Object.keys(cases)) assert.deepEqual(await viewOf(memberOf(teams[name], 'ann')), seen[name], name);
}

const steps: Record<string, () => Promise<void>> = { play, prepare, work, look };

if (step) await steps[step]!();
else
  test('neither a power cut nor a pulled disk takes back what a command has done', { skip: obstacle() }, (context) => {
    const folder = mkdtempSync(join(tmpdir(), 'orvik-power-'));
    const { status, output } = start('play', folder, 'unshare', '--mount', process.execPath);
    rmSync(folder, { recursive: true });
    assert.equal(status, 0, output);
    context.diagnostic(output.trim());
  });
