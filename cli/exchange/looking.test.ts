import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Team } from '../testing.ts';

test('a look into a folder finds first what lies in it, however much lies below', async () => {
  const many = Object.fromEntries(Array.from({ length: 50 }, (_, i) => [`a/b/${i}`, 'x']));
  using team = await Team.make({ ...many, 'a/z ü': 'x', a0: 'x', 'a.txt': 'x', 'gone/x': 'x', 'gone/y': 'x' });
  const { ann } = team;
  const seen = async (...args: string[]): Promise<string[]> =>
    (await ann.run('describe', 'fstat', ...args)).fstatsList.map(({ filerelpath }: any) => filerelpath);
  const folders = async (place: string): Promise<string[]> =>
    (await ann.run('list', 'xqdirs', place)).dirsList.map(({ relpath }: any) => relpath);
  assert.deepEqual(await seen('.', '--limit', '3', '--dir'), ['a.txt', 'a0', 'a/b/0']);
  assert.deepEqual(await seen('.', 'a', '--limit', '3', '--dir'), ['a.txt', 'a0', 'a/z ü']);
  assert.equal((await seen('...', '--limit', '1024')).length, 55);
  assert.deepEqual(await folders('.'), ['a', 'gone']);
  assert.deepEqual(await folders('a'), ['a/b']);

  await ann.run('sync', 'changelist', '--rebase');
  await ann.run('delete', 'gone/...', 'a0');
  ann.write({ 'a/own': 'x' });
  await ann.run('checkout', 'a/own');
  assert.deepEqual(await seen('.', 'a', '--limit', '5', '--dir'), ['a.txt', 'a0', 'a/z ü', 'a/own', 'gone/x']);
  await ann.run('submit', 'cl', '--description', 'x');
  assert.deepEqual(await folders('.'), ['a']);
  assert.deepEqual(await seen('gone', 'a0', '--limit', '9'), []);
});
