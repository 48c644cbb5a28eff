import assert from 'node:assert/strict';
import { chmodSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { orvikWith, Team, Workspace } from '../testing.ts';

test('a sync and a status come out alike where nothing could be compiled', async (context) => {
  // Only this process can't load the C modules; commands in processes of their own still do.
  context.mock.method(process, 'dlopen', () => {
    throw Object.assign(new Error('no such file'), { code: 'ERR_DLOPEN_FAILED' });
  });
  const files = Object.fromEntries(Array.from({ length: 400 }, (_, i) => [`${i % 7}/${i}`, `${i}`.repeat(i)]));
  using team = await Team.make(files);
  const people = [team.ann, new Workspace(orvikWith(team.env), team.bob.root)];
  const seen = [];
  for (const each of people) {
    await each.run('sync', 'changelist', '--rebase');
    const before = await each.status();
    chmodSync(join(each.root, '1/1'), 0o755);
    each.write({ '3/3': 'changed', '3/new': '' });
    each.remove('5');
    const changed = await each.status();
    await each.run('restore', 'version', 'HEAD', '--mode=hard');
    seen.push([before, changed, await each.status(), each.files()]);
  }
  assert.deepEqual(seen[0], seen[1]);
  assert.equal(Object.keys(seen[0]![1]!).length, 61);
});
