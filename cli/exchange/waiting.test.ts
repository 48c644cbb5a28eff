import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { test } from 'node:test';
import { Team, Workspace } from '../testing.ts';

/** Has a run wait for the lock, as for another one, while somebody changes files. */
const waitingWhile = (deed: string): string =>
  `data:text/javascript,${encodeURIComponent(`
  import { spawnSync } from 'node:child_process';
  import { writeFileSync } from 'node:fs';
  import { DatabaseSync } from 'node:sqlite';
  const { exec } = DatabaseSync.prototype;
  DatabaseSync.prototype.exec = function (text) {
    if (text === 'BEGIN EXCLUSIVE') {
      DatabaseSync.prototype.exec = exec;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1100);
      ${deed};
    }
    return exec.call(this, text);
  };
`)}`;

for (const [what, args, a] of [
  ['Discard Everything', 'restore version HEAD --mode hard', 'old'],
  ['Discard Changes', 'restore item HEAD d', 'old'],
  ['Free', 'revert d', 'old'],
  ['Force Sync', 'sync changelist --force --rebase', 'mine'],
  ['Keep theirs', 'resolve xq d/a d/b --theirs', 'theirs'],
] as const)
  test(`"${what}" leaves what is saved while it waits for another run`, async () => {
    using team = await Team.makeSynced({ 'd/a': 'old', 'd/b': 'old' });
    const { ann, bob } = team;
    for (const [each, content] of [
      [bob, 'theirs'],
      [ann, 'mine'],
    ] as const) {
      await each.run('checkout', 'd');
      each.write({ 'd/a': content, 'd/b': content });
    }
    await bob.run('submit', 'cl', '--description', 'Theirs');
    await ann.failure('submit', 'cl', '--description', 'Mine');
    const program = join(import.meta.dirname, '../main.ts');
    const env = { ...process.env, ...team.env };
    spawnSync(
      process.execPath,
      [`--import=${waitingWhile("writeFileSync('d/b', 'saved')")}`, program, ...args.split(' ')],
      { cwd: ann.root, env },
    );
    assert.deepEqual(ann.files(), { 'd/a': a, 'd/b': 'saved' });
  });

test('"Discard Everything" also takes back what another run has restored meanwhile', async () => {
  using workspace = await Workspace.make();
  const { root } = workspace;
  workspace.write({ a: '1' });
  const first = await workspace.save('First');
  workspace.write({ a: '2' });
  await workspace.save('Second');
  const program = join(import.meta.dirname, '../main.ts');
  const restore = JSON.stringify([program, 'restore', 'item', first, 'a']);
  const other = waitingWhile(`spawnSync(process.execPath, ${restore}, { env: { ...process.env, NODE_OPTIONS: '' } })`);
  spawnSync(process.execPath, [`--import=${other}`, program, 'restore', 'version', 'HEAD', '--mode', 'hard'], {
    cwd: root,
  });
  assert.deepEqual(workspace.files(), { a: '2' });
});
