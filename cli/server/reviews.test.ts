import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Team } from '../testing.ts';

test('a server that says where its reviews are holds one for each changelist', async () => {
  using team = await Team.make({ 'a.txt': 'one\n' }, { reviews: [{ change: '1', state: 'Approved' }] });
  const { ann, bob } = team;
  const without = [await ann.run('describe', 'review', '1'), await ann.run('create', 'review', '1')];
  assert.deepEqual(
    without.map(({ available, reviewid, error }) => [available, reviewid, error]),
    [
      [false, 0, ''],
      [false, 0, "This server doesn't support code reviews."],
    ],
  );
  await team.setUp({ properties: { 'XQ.Quorel.URL': ' https://reviews.example/ ' } });
  const { changelist } = await ann.run('create', 'changelist', '--description', 'Look at this');
  assert.equal((await bob.run('describe', 'review', changelist)).reviewid, 0);
  const made = await ann.run('create', 'review', changelist);
  assert.deepEqual(await bob.run('create', 'review', changelist), made);
  assert.deepEqual(
    [made.reviewid, made.statelabel, made.codereviewurl],
    [2, 'needsReview', 'https://reviews.example/'],
  );
  assert.equal((await bob.run('describe', 'review', '1')).statelabel, 'approved');
  assert.match(await bob.failure('create', 'review', '99'), /^changelists\/0/);
});
