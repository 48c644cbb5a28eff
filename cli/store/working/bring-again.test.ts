import assert from 'node:assert/strict';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import os, { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { damage, orvikHere, Team, Workspace } from '../../testing.ts';
import { objectPath } from '../contents/objects.ts';
import { TreeReader } from '../contents/tree.ts';
import { digestOf } from '../disk/digest.ts';
import { openStore, readState } from '../state/state.ts';
import { noteWritten, type Step } from './written.ts';

// What was written is noted only for the disk of the home folder.
process.env['HOME'] = tmpdir();

const text = 'a line\n'.repeat(200);

/** What a power cut leaves of a file whose contents never reached the disk. */
function cut(path: string, length = 0): void {
  const { atimeMs, mtimeMs } = statSync(path);
  damage(path, readFileSync(path).subarray(0, length));
  // The time that was read is rounded: look for the one that gives it again.
  const times = Array.from({ length: 41 }, (_, i) => (mtimeMs + (i - 20) * 0.0001) / 1000);
  const isAsBefore = (time: number): boolean => {
    utimesSync(path, atimeMs / 1000, time);
    return statSync(path).mtimeMs === mtimeMs;
  };
  assert.ok(times.some(isAsBefore));
}

test('the next command brings again what a power cut took back, and nothing else', async (context) => {
  using workspace = await Workspace.make();
  const at = (path: string): string => join(workspace.root, path);
  const hands: Record<string, [deed: (path: string) => void, left: string | undefined]> = {
    'cut/empty': [cut, text],
    'cut/short': [(path) => cut(path, 700), text],
    'cut/checked out': [(path) => [chmodSync(path, 0o600), cut(path)], text],
    'by hand/emptied': [(path) => truncateSync(path), ''],
    'by hand/shortened': [(path) => truncateSync(path, 700), text.slice(0, 700)],
    'by hand/edited': [(path) => writeFileSync(path, 'mine'), 'mine'],
    'by hand/deleted': [(path) => rmSync(path), undefined],
    'by hand/other times': [(path) => [writeFileSync(path, 'mine'), cut(path, 2)], 'mi'],
    'by hand/moved': [(path) => renameSync(path, at('moved')), undefined],
  };
  workspace.write(Object.fromEntries(Object.keys(hands).map((path) => [path, text])));
  await workspace.save('first');
  workspace.remove('cut', 'by hand');
  await workspace.run('restore', 'version', 'HEAD', '--mode=hard');
  for (const [path, [deed]] of Object.entries(hands)) deed(at(path));
  const before = workspace.files();
  await workspace.status();
  assert.deepEqual(workspace.files(), before, 'the machine goes on');

  context.mock.method(os, 'uptime', () => -60);
  const wanted = Object.entries(hands).flatMap(([path, [, left]]) => (left === undefined ? [] : [[path, left]]));
  await workspace.status();
  assert.deepEqual(workspace.files(), { ...Object.fromEntries(wanted), moved: text });
  assert.equal(statSync(at('cut/checked out')).mode & 0o777, 0o600);
});

test('what was replaced or deleted stays so, also where the disk has lost that', async (context) => {
  using workspace = await Workspace.make();
  workspace.write({ replaced: 'new', 'folder/new': 'new', kept: 'new' });
  await workspace.save('first');
  const store = openStore(workspace.root);
  const state = readState(store);
  const item = new TreeReader(store.folder).file(state.versions.get(state.head.hash)!.tree, 'kept')!;
  workspace.remove('folder');
  workspace.write({ replaced: 'old', deleted: 'old', 'edited before': 'mine', 'edited since': 'mine' });
  const timeOf = (path: string): number => statSync(join(workspace.root, path)).mtimeMs;
  const later = { disk: Date.now() + 60_000, here: Date.now() };
  const note = (since: typeof later, ...steps: Step[]): Promise<void> => noteWritten(store, { since, steps });
  // Two runs, one after the other, and the disk has neither.
  await note(later, ['replaced', item, 1, timeOf('replaced')], ['folder/new', item, 2, 0]);
  await note(later, ['replaced', item, 3, 1], ['deleted', null, 0, timeOf('deleted')], ['edited before', item, 4, 5]);
  await note({ disk: 0, here: 0 }, ['edited since', item, 6, timeOf('edited since')]);
  mkdirSync(join(workspace.root, '.orvik/written/nobody'));

  context.mock.method(os, 'uptime', () => -60);
  await workspace.status();
  assert.deepEqual(workspace.files(), {
    'edited before': 'mine',
    'edited since': 'mine',
    'folder/new': 'new',
    kept: 'new',
    replaced: 'new',
  });
});

test('reclaiming right after a power cut leaves what is to come again', async (context) => {
  using workspace = await Workspace.make();
  workspace.write({ file: text });
  const first = await workspace.save('first');
  workspace.write({ file: 'second' });
  await workspace.save('second');
  await workspace.run('restore', 'version', first, '--stack');
  await workspace.run('remove', 'version', first);
  cut(join(workspace.root, 'file'));
  context.mock.method(os, 'uptime', () => -60);
  await workspace.run('prune', 'unreferenced');
  await workspace.status();
  assert.deepEqual(workspace.files(), { file: text });
});

test('what only the server has comes again as soon as that can be reached', async (context) => {
  using team = await Team.make({ file: text });
  const { ann, folder } = team;
  await ann.run('untrack', '--', '.');
  await ann.run('sync', 'changelist', '--rebase');
  cut(join(ann.root, 'file'));
  rmSync(objectPath(join(ann.root, '.orvik'), digestOf(text)));
  context.mock.method(os, 'uptime', () => -60);
  renameSync(join(folder, 'config'), join(folder, 'away'));
  await ann.status();
  assert.deepEqual(ann.files(), { file: '' });
  renameSync(join(folder, 'away'), join(folder, 'config'));
  await ann.status();
  assert.deepEqual(ann.files(), { file: text });
  assert.equal(statSync(join(ann.root, 'file')).mode & 0o222, 0);
});

test('a note that came here with a copy of the workspace counts for nothing', async (context) => {
  using workspace = await Workspace.make();
  workspace.write({ file: text });
  await workspace.save('first');
  workspace.remove('file');
  await workspace.run('restore', 'version', 'HEAD', '--mode=hard');
  cut(join(workspace.root, 'file'));
  renameSync(join(workspace.root, '.orvik'), join(workspace.root, 'store'));
  mkdirSync(join(workspace.root, '.orvik'));
  for (const name of ['state.json', 'objects', 'versions', 'written'])
    renameSync(join(workspace.root, 'store', name), join(workspace.root, '.orvik', name));
  workspace.remove('store');
  context.mock.method(os, 'uptime', () => -60);
  await workspace.status();
  assert.deepEqual(workspace.files(), { file: '' });
});

test('notes that only a colleague may change keep nobody from going on', async () => {
  using workspace = await Workspace.makeOrdinary();
  const notes = join(workspace.root, '.orvik/written');
  workspace.write({ '.orvik/written/1': '{}', file: text });
  chmodSync(notes, 0o555);
  await workspace.save('first');
  assert.deepEqual(await workspace.status(), {});
  chmodSync(notes, 0o755);
});

test(
  'where a disk can be pulled out, a run waits for a few files without the rest of the disk',
  {
    skip: process.platform !== 'linux',
  },
  async () => {
    using workspace = await Workspace.make();
    using tools = new Workspace(orvikHere({}));
    const calls = join(tools.root, 'calls');
    tools.write({ sync: `#!/bin/sh\necho "$@" >> ${calls}\n` });
    chmodSync(join(tools.root, 'sync'), 0o755);
    const many = Object.fromEntries(Array.from({ length: 101 }, (_, i) => [`many/${i}`, `${i}`]));
    workspace.write({ 'few/file': 'saved', ...many });
    await workspace.save('first');
    const elsewhere = new Workspace(orvikHere({ HOME: '/proc', PATH: tools.root }), workspace.root);
    for (const [folder, waits] of [
      ['few', false],
      ['many', true],
    ] as const) {
      workspace.remove(folder);
      await elsewhere.run('restore', 'item', 'HEAD', folder);
      assert.equal(existsSync(calls), waits, folder);
    }
    assert.equal(existsSync(join(workspace.root, '.orvik/written')), false);
  },
);
