import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { test } from 'node:test';
import { Team } from '../testing.ts';

/** Has a run wait for the lock, as for another one, while somebody saves "d/b". */
const waiting = `data:text/javascript,${encodeURIComponent(`
  import { writeFileSync } from 'node:fs';
  import { DatabaseSync } from 'node:sqlite';
  const { exec } = DatabaseSync.prototype;
  DatabaseSync.prototype.exec = function (text) {
    if (text === 'BEGIN EXCLUSIVE') {
      DatabaseSync.prototype.exec = exec;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1100);
      writeFileSync('d/b', 'saved');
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
    spawnSync(process.execPath, [`--import=${waiting}`, program, ...args.split(' ')], { cwd: ann.root, env });
    assert.deepEqual(ann.files(), { 'd/a': a, 'd/b': 'saved' });
  });
