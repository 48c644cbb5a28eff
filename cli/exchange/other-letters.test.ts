import './testing/one-case.ts';
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { test } from 'node:test';
import { orvikWith, Team, Workspace } from '../testing.ts';

const streams = [{ path: '//depot/main' }, { path: '//depot/dev', type: 'development', parent: '//depot/main' }];

/** Bob's disk tells letters apart: his commands run in processes of their own, and Ann's in this one. */
const bobOf = ({ bob, env }: Team): Workspace => new Workspace(orvikWith(env), bob.root);

for (const [from, to] of [
  ['film', 'Film'],
  ['Art', 'art'],
] as const) {
  const [old, moved] = from === 'Art' ? ['Art/x', 'art/x'] : [from, to];
  const rename = ({ root }: Workspace): void => void execFileSync('mv', [from, to], { cwd: root });

  test(`a shelf gives "${old}" other letters, and a revert takes them back`, async () => {
    using team = await Team.makeSynced({ [old]: 'film' });
    const { ann } = team;
    const bob = bobOf(team);
    await bob.run('create', 'changelist');
    rename(bob);
    await bob.run('reconcile', 'included', '--changelist', '2');
    await bob.run('shelve', '2');
    await ann.run('unshelve', '2');
    assert.deepEqual(ann.files(), { [moved]: 'film' });
    await ann.run('revert', '...');
    assert.deepEqual(ann.files(), { [old]: 'film' });
    // Her own work is in the way of both.
    await ann.run('checkout', old);
    ann.write({ [old]: 'mine' });
    await ann.run('unshelve', '2');
    assert.deepEqual(ann.files(), { [old]: 'mine' });
  });

  test(`a merge gives "${old}" other letters`, async () => {
    using team = await Team.makeSynced({ [old]: 'film' }, { streams });
    const { ann } = team;
    const bob = bobOf(team);
    await ann.run('switch', 'stream', '//depot/dev');
    await ann.run('merge', 'stream');
    await ann.run('submit', 'cl', '--description', 'Branch');
    rename(bob);
    await bob.run('reconcile', 'included');
    await bob.run('submit', 'cl', '--description', 'Rename');
    await ann.run('merge', 'stream');
    assert.deepEqual(ann.files(), { [moved]: 'film' });
    await ann.run('submit', 'cl', '--description', 'Merge');
    await bob.run('switch', 'stream', '//depot/dev');
    await bob.run('sync', 'changelist', '--rebase');
    assert.deepEqual(bob.files(), { [moved]: 'film' });
  });
}

test('a shelf and a merge replace no other file that has their name in other letters', async () => {
  using team = await Team.makeSynced({ still: 'still' }, { streams });
  const { ann } = team;
  const bob = bobOf(team);
  await bob.run('create', 'changelist');
  bob.write({ film: 'shelved' });
  await bob.run('reconcile', 'included', '--changelist', '2');
  await bob.run('shelve', '2');
  await bob.run('revert', '...');
  await ann.run('switch', 'stream', '//depot/dev');
  await ann.run('merge', 'stream');
  ann.write({ Film: 'another' });
  await ann.run('reconcile', 'included');
  await ann.run('submit', 'cl', '--description', 'Film');
  await ann.run('unshelve', '2');
  assert.deepEqual(ann.files(), { Film: 'another', still: 'still' });
  await ann.run('revert', '...');
  await bob.run('reconcile', 'included');
  await bob.run('submit', 'cl', '--description', 'film');
  await ann.run('merge', 'stream');
  assert.deepEqual(ann.files(), { Film: 'another', still: 'still' });
});

test('a merge leaves a file that was changed here as it is, though the others have given it other letters', async () => {
  using team = await Team.makeSynced({ Film: 'film' }, { streams });
  const { ann } = team;
  const bob = bobOf(team);
  await ann.run('switch', 'stream', '//depot/dev');
  await ann.run('merge', 'stream');
  ann.write({ Film: 'longer' });
  await ann.run('submit', 'cl', '--description', 'Longer');
  execFileSync('mv', ['Film', 'film'], { cwd: bob.root });
  await bob.run('reconcile', 'included');
  await bob.run('submit', 'cl', '--description', 'Rename');
  await ann.run('merge', 'stream');
  assert.deepEqual(ann.files(), { Film: 'longer' });
});
